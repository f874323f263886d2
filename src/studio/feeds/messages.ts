import type { Crop, Fit, Size } from '../composition';
import type { PicturePlacement, Stage, VideoLayer } from '../drawing';
import type { SourceFilter } from '../filters';

/** How the page shows a source: `room` is the element's size in pixels of the display. */
export type SurfaceShape = { room: Size; crop?: Crop; fit: Fit; filters?: readonly SourceFilter[] };

export type ToIntake =
  | { kind: 'read'; frames: ReadableStream<VideoFrame> }
  | { kind: 'rate'; fps: number }
  | { kind: 'rest'; isResting: boolean }
  | { kind: 'connect'; id: number; port: MessagePort }
  | { kind: 'surface'; id: number; canvas: OffscreenCanvas; hasAlpha: boolean }
  | { kind: 'shape'; id: number; shape: SurfaceShape }
  | { kind: 'leave'; id: number }
  | { kind: 'pixels'; id: number; size?: Size }
  /** The model that finds people. No port means that it cannot run on this computer. */
  | { kind: 'person'; port?: MessagePort }
  | { kind: 'end' };

export type FrameReport = {
  size: Size;
  hasAlpha: boolean;
  sequence: number;
  timestampUs: number;
};

export type FromIntake =
  | { kind: 'ready' }
  | ({ kind: 'frame' } & FrameReport)
  | { kind: 'pixels'; id: number; pixels?: ImageData }
  | { kind: 'needs-person' }
  | { kind: 'filter-failed'; message: string };

/** A layer in an output. */
export type Want = { key: string; layer: VideoLayer; stage: Stage };
/**
 * Everything that a compositor wants from a source, sent whenever it changes. A delivery names the edition it answers.
 */
export type Order = { edition: number; wants: Want[] };
export type FromReceiver = Order | 'received';

/**
 * One frame, scaled for every want. `bitmap` is an index into `bitmaps`, because layers of the same size share one.
 * `null` means that nothing shows: the layer is off the stage, or the source has no frame yet and so no size. A want
 * without an answer is waiting for its filters.
 */
export type Delivery = {
  edition: number;
  sequence: number;
  size?: Size;
  bitmaps: ImageBitmap[];
  /** `filters` identifies the filters that the picture has been through. */
  placed: Record<string, { placement: PicturePlacement; bitmap: number; filters: string } | null>;
};
