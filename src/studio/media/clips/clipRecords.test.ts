import { expect, test } from 'vitest';
import { normalizeMediaMetadata } from '../../composition';
import { createDefaultStudioState } from '../../studioState';
import { type NewClip, withNewClip } from './clipRecords';

const metadata = normalizeMediaMetadata({ durationSec: 60, width: 1920, height: 1080, hasVideo: true });
const wholeFrame = { x: 0, y: 0, w: 960, h: 540 };

test.each<[string, NewClip['box'], object]>([
  ['in the other format', { ...wholeFrame, orientation: 'landscape' }, { x: 0, w: 540, h: 303.75 }],
  ['in this format', { x: 500, y: 0, w: 200, h: 112, orientation: 'portrait' }, { x: 500, w: 200, h: 112 }],
  ['in an unknown format, which does not fit', wholeFrame, { x: 0, w: 540, h: 304 }],
  ['in an unknown format, which fits', { x: 20, y: 20, w: 160, h: 90 }, { x: 20, y: 20, w: 160, h: 90 }],
])('a film whose place was remembered %s is whole on an upright canvas', (_how, box, place) => {
  const state = { ...createDefaultStudioState(null), orientation: 'portrait' as const };
  const { mediaSources } = withNewClip(state, 'film', { filePath: '/film.mp4', kind: 'video', metadata, box });
  expect(mediaSources).toMatchObject([place]);
});
