import { expect, test } from 'vitest';
import { createStore } from '../store';
import { emptyComposition, type MediaSource, normalizeMediaMetadata } from './composition';
import { createFileChange } from './media/clips/otherFile';
import type { Program } from './program';
import { canvasWith } from './scenes/canvas.fixture';

/** This test is not in an area, because it uses the insides of several. */

const metadataOf = (width: number, height: number) =>
  normalizeMediaMetadata({ durationSec: 60, hasVideo: true, width, height });
const wide = metadataOf(1920, 1080);
const upright = metadataOf(1080, 1920);

const whole = { x: 0, y: 0, w: 540, h: 960 };
const small = { x: 20, y: 20, w: 160, h: 90 };
/**
 * The place in landscape. Every row expects it back, since the file is replaced while the canvas
 * is portrait.
 */
const corner = { x: 700, y: 400, w: 160, h: 90 };

// Each row gives the portrait place before, the new file's metadata, and the places expected in
// portrait and landscape. In the first, a 16:9 film spans the width of 540 with a height of 304,
// and the upright one then takes all 540 by 960.
test.each<[string, Partial<MediaSource>, typeof wide, object, object]>([
  ['fills the phone', { x: 0, y: 328, w: 540, h: 304 }, upright, whole, corner],
  [
    'fills it again where the old one was cut',
    { ...whole, crop: { x: 0.34, y: 0, w: 0.32, h: 1 } },
    upright,
    whole,
    corner,
  ],
  ['keeps a small place, in which it is shown whole', small, upright, small, corner],
  ['of the same shape keeps both places', small, wide, small, corner],
])('another film %s', (_what, place, metadata, expected, expectedWide) => {
  const film = { id: 'film', name: 'Film', kind: 'video', filePath: '/old', visible: true, enabled: true } as const;
  const { store, actions, changeHistory } = canvasWith({ mediaSources: [{ ...film, metadata: wide, ...corner }] });
  // Reads the store at each call, so that every check sees the film as the last action left it.
  const source = () => store.getState().mediaSources[0] as MediaSource;
  // The format must change before the box is set, or the new place would replace the landscape
  // one.
  actions.updateQuality({ orientation: 'portrait' });
  actions.updateMediaSourceBox('film', place);

  const onAir = createStore({ composition: emptyComposition(store.getState()) });
  const program = { onAir, change: () => {} } as unknown as Program;
  const files = createFileChange({ store, program, changeHistory });
  files.replace(source(), { filePath: '/new', metadata }, () => {});
  expect(source()).toMatchObject({ filePath: '/new', ...expected });
  actions.updateQuality({ orientation: 'landscape' });
  expect(source()).toMatchObject(expectedWide);
});
