/*
 * Checks what happens when a film is added to a canvas: which box it gets, and whether an earlier
 * film stays visible. The last argument of `withNewClip` is the picture that viewers see at that
 * moment, apart from the state that is changed.
 */
import { expect, test } from 'vitest';
import { defaultMediaPlaybackSettings, type MediaSource, normalizeMediaMetadata } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { type NewClip, withNewClip } from './clipRecords';

const metadata = normalizeMediaMetadata({ durationSec: 60, width: 1920, height: 1080, hasVideo: true });
const wholeFrame = { x: 0, y: 0, w: 960, h: 540 };

// The upright frame is 540 wide. A landscape box is scaled by 540 / 960, so its height becomes
// 303.75. Without an orientation, a width of 960 does not fit, and the box is made from the
// video's shape and rounded to 304.
test.each<[string, NewClip['box'], object]>([
  ['in the other format', { ...wholeFrame, orientation: 'landscape' }, { x: 0, w: 540, h: 303.75 }],
  ['in this format', { x: 500, y: 0, w: 200, h: 112, orientation: 'portrait' }, { x: 500, w: 200, h: 112 }],
  ['in an unknown format, which does not fit', wholeFrame, { x: 0, w: 540, h: 304 }],
  ['in an unknown format, which fits', { x: 20, y: 20, w: 160, h: 90 }, { x: 20, y: 20, w: 160, h: 90 }],
])('a film whose place was remembered %s is whole on an upright canvas', (_how, box, place) => {
  const state = { ...createDefaultStudioState(null), orientation: 'portrait' as const };
  const { mediaSources } = withNewClip(state, 'film', { filePath: '/film.mp4', kind: 'video', metadata, box }, state);
  expect(mediaSources).toMatchObject([place]);
});

const onAir = { isVero: true };
test.each<[what: string, show: Partial<StudioState>, earlier: Partial<MediaSource>, isSeen: boolean, stays: boolean]>([
  ['a show switches off an earlier one', onAir, {}, false, false],
  ['a show leaves one alone that viewers see', onAir, {}, true, true],
  ['a show leaves a film of the scene alone', onAir, { playsOnce: false }, false, true],
  [
    'a show leaves a background alone',
    onAir,
    { settings: { ...defaultMediaPlaybackSettings(), loop: true } },
    false,
    true,
  ],
  ['a test recording is no replay', { isRecordingLocal: true }, {}, false, true],
])('a film that is added during %s', (_what, show, earlier, isSeen, stays) => {
  const blank = createDefaultStudioState(null);
  const file = { filePath: '/goal.mp4', kind: 'video', metadata } as const;
  // The first film is added during a show in every case, so it begins as a replay. `earlier` then
  // changes that where a case needs it.
  const { mediaSources } = withNewClip({ ...blank, ...onAir }, 'first', file, blank);
  const state = { ...blank, ...show, mediaSources: mediaSources.map((first) => ({ ...first, ...earlier })) };
  // `state` contains the first film, so viewers see it. `blank` has no films.
  const next = withNewClip(state, 'next', file, isSeen ? state : blank);
  expect(next.mediaSources.map(({ visible }) => visible)).toEqual([stays, true]);
});
