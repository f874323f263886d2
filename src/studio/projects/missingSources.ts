import type { CameraSource, ImageLayer, MediaSource, ScreenSource } from '../composition';
import type { StudioState } from '../runtime';

/** A source of a preset that needs a device, screen or file of this computer. */
export type MissingSource =
  | { kind: 'camera'; source: CameraSource }
  | { kind: 'screen'; source: ScreenSource }
  | { kind: 'image'; source: ImageLayer }
  | { kind: 'media'; source: MediaSource };

export type CanvasLists = Pick<StudioState, 'cameraSources' | 'screenShares' | 'imageLayers' | 'mediaSources'>;

/** Reads the canvas itself, so a source leaves the list however it was fixed or deleted. */
export const missingSources = (canvas: CanvasLists): MissingSource[] => [
  ...canvas.screenShares.filter((s) => s.waitsForChoice).map((source) => ({ kind: 'screen' as const, source })),
  ...canvas.cameraSources.filter((c) => c.waitsForChoice).map((source) => ({ kind: 'camera' as const, source })),
  ...canvas.imageLayers.filter(({ url }) => !url).map((source) => ({ kind: 'image' as const, source })),
  ...canvas.mediaSources.filter(({ missing }) => missing).map((source) => ({ kind: 'media' as const, source })),
];
