import { emptyCanvas } from './composition';
import { defaultOverlayBoxes } from './overlays';
import type { Composition } from './sources';

/** An empty canvas with the given fields, for tests. */
export const compositionWith = (fields: Partial<Composition> = {}): Composition => ({
  orientation: 'landscape',
  sources: {},
  cameraBox: { x: 589, y: 87, w: 254, h: 185 },
  imageBox: { x: 128, y: 93, w: 277, h: 156 },
  overlayBoxes: defaultOverlayBoxes('landscape'),
  sourceAssetNames: {},
  ...emptyCanvas(),
  ...fields,
});
