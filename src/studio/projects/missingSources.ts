import type { CameraSource, ImageLayer, MediaSource, ScreenSource } from '../composition';
import type { StudioState } from '../runtime';

/** What a loaded preset shows only once somebody has pointed it at this computer. */
export type MissingSource =
  | { kind: 'camera'; source: CameraSource }
  | { kind: 'screen'; source: ScreenSource }
  | { kind: 'image'; source: ImageLayer }
  | { kind: 'media'; source: MediaSource };

export type CanvasLists = Pick<StudioState, 'cameraSources' | 'screenShares' | 'imageLayers' | 'mediaSources'>;

/** Read from the canvas itself, so that whatever is mended or removed, in whatever way, has left the list. */
export const missingSources = (canvas: CanvasLists): MissingSource[] => [
  ...canvas.screenShares.filter((s) => s.waitsForChoice).map((source) => ({ kind: 'screen' as const, source })),
  ...canvas.cameraSources.filter((c) => c.waitsForChoice).map((source) => ({ kind: 'camera' as const, source })),
  ...canvas.imageLayers.filter(({ url }) => !url).map((source) => ({ kind: 'image' as const, source })),
  ...canvas.mediaSources.filter(({ missing }) => missing).map((source) => ({ kind: 'media' as const, source })),
];
