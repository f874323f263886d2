import type { Box, Size } from '../../composition';
import type { ChatLine, LayerBitmap, Stage, StillLayer, VideoLayer } from '../../drawing';
import type { SentVideo } from './bitrateFiller';

/** Layers with one key look the same, in whichever scene and state they stand, and share their bitmap. */
export type SceneLayer = { key: string; moving?: VideoLayer };

/** `placeholder` is the key of what shows when no layer does. */
export type RenderScene = { stage: Stage; layers: SceneLayer[]; placeholder: string };

export type RenderState = {
  revision: number;
  size: Size;
  fps: number;
  scene: RenderScene;
  /** What the next TAKE would bring. It is kept ready, and not drawn. */
  standby?: RenderScene;
  /** The TAKE that has brought the scene. `background` is the box of a layer that both its scenes have at the bottom. */
  take: { number: number; durationMs: number; background?: Box };
  /** Somebody wants to know when it is in the picture. */
  isAwaited: boolean;
};

/** The address of a picture is replaced by its token. Without a layer it is the placeholder. */
export type Still = { stage: Stage; layer?: StillLayer; chat?: readonly ChatLine[] };

export type ToPainter =
  | { kind: 'compositor'; port: MessagePort }
  | { kind: 'picture'; token: string; bitmap?: ImageBitmap }
  | { kind: 'state'; state: RenderState; stills: Map<string, Still> };

/** `bitmaps` holds the stills that the state before it did not have. */
export type PaintedState = { state: RenderState; bitmaps: Map<string, LayerBitmap> };

export type ToCompositor =
  | { kind: 'painter'; port: MessagePort }
  | { kind: 'outlet'; port: MessagePort; epoch: number }
  /** Without a port the source is gone, and its last picture with it. */
  | { kind: 'source'; sourceId: string; port?: MessagePort };

export type FromCompositor =
  /** The first picture of an awaited state is made. */
  | { kind: 'shown'; revision: number }
  /** No earlier scene is in the picture any more. */
  | { kind: 'settled'; take: number }
  | { kind: 'fade-checked'; line: string };

/** One tick of the compositor. Without `frame` the picture is the one before. */
export type Composed = {
  atMs: number;
  fps: number;
  revision: number;
  frame?: VideoFrame;
  drawMs: number;
  sourceCount: number;
};

export type ViewShape = Size & { fps: number };

/** Only the published one gets grain. */
export type ViewRole = 'published' | 'local' | 'viewer';

export type ToOutlet =
  | { kind: 'compositor'; port: MessagePort; epoch: number }
  /** Pictures of earlier revisions were composed before this view asked for its size. */
  | { kind: 'add'; id: number; shape: ViewShape; fromRevision: number; role: ViewRole; port: MessagePort }
  | { kind: 'reshape'; id: number; shape: ViewShape }
  | { kind: 'sent'; id: number; entry: SentVideo; maxKbps: number }
  | { kind: 'remove'; id: number };

export type ToPacer =
  | { kind: 'track'; id: number; frames: WritableStream<VideoFrame>; epoch: number }
  /** The port brings a track's frames, each with the time at which it is due, and at last "end". */
  | { kind: 'frames'; id: number; port: MessagePort };

export type ViewCounts = { renderFps: number; drawMs: number; sourceCount: number; frames: number };
export type FromOutlet = { kind: 'counts'; id: number; counts: ViewCounts } | { kind: 'stalled' };

/** A viewer draws into the canvas that it is given, or else encodes what it draws. */
export type ViewerTask = { canvas?: OffscreenCanvas; encoding?: ImageEncodeOptions };
export type ToViewer = ({ kind: 'task' } & ViewerTask) | { kind: 'frames'; port: MessagePort };
export type ViewedFrame = { frame: VideoFrame; size: Size };
