import type { Box, Size } from '../../composition';
import type { ChatLine, LayerBitmap, Stage, StillLayer, VideoLayer } from '../../drawing';
import type { SentVideo } from './bitrateFiller';

/** Layers with the same key look the same in every scene and state, and share a bitmap. */
export type SceneLayer = { key: string; moving?: VideoLayer };

/** `placeholder` is the key of the picture that a scene without any source shows. */
export type RenderScene = { stage: Stage; layers: SceneLayer[]; placeholder?: string };

export type RenderState = {
  revision: number;
  size: Size;
  fps: number;
  scene: RenderScene;
  /** The scene that the next TAKE would put on air. It is kept ready, but not drawn. */
  standby?: RenderScene;
  /**
   * The TAKE that brought the scene. `background` is the box of the bottom layer, if its two scenes share that layer.
   */
  take: { number: number; durationMs: number; background?: Box };
  /** The compositor must report when this state is in the picture. */
  isAwaited: boolean;
};

/**
 * A layer that the painter draws. The address of a picture is replaced by its token. Without a layer, it is the
 * placeholder.
 */
export type Still = { stage: Stage; layer?: StillLayer; chat?: readonly ChatLine[] };

export type ToPainter =
  | { kind: 'compositor'; port: MessagePort }
  | { kind: 'picture'; token: string; bitmap?: ImageBitmap }
  | { kind: 'state'; state: RenderState; stills: Map<string, Still> };

/** `bitmaps` holds only the stills that the previous state did not have. */
export type PaintedState = { state: RenderState; bitmaps: Map<string, LayerBitmap> };

export type ToCompositor =
  | { kind: 'painter'; port: MessagePort }
  | { kind: 'outlet'; port: MessagePort; epoch: number }
  /** No port means that the source is gone, and its last picture with it. */
  | { kind: 'source'; sourceId: string; port?: MessagePort };

export type FromCompositor =
  /** The first picture of an awaited state has been drawn. */
  | { kind: 'shown'; revision: number }
  /** No earlier scene is in the picture any more. */
  | { kind: 'settled'; take: number }
  | { kind: 'fade-checked'; line: string };

/** One tick of the compositor. Without `frame` the picture has not changed. */
export type Composed = {
  atMs: number;
  fps: number;
  revision: number;
  frame?: VideoFrame;
  drawMs: number;
  sourceCount: number;
};

export type ViewShape = Size & { fps: number };

/** Only the published view gets grain. */
export type ViewRole = 'published' | 'local' | 'viewer';

export type ToOutlet =
  | { kind: 'compositor'; port: MessagePort; epoch: number }
  /** The view skips revisions before `fromRevision`: they were composed before it asked for its size. */
  | { kind: 'add'; id: number; shape: ViewShape; fromRevision: number; role: ViewRole; port: MessagePort }
  | { kind: 'reshape'; id: number; shape: ViewShape }
  | { kind: 'sent'; id: number; entry: SentVideo; maxKbps: number }
  | { kind: 'remove'; id: number };

export type ToPacer =
  | { kind: 'track'; id: number; frames: WritableStream<VideoFrame>; epoch: number }
  /** The port brings a track's frames, each with the time when it is due, and finally "end". */
  | { kind: 'frames'; id: number; port: MessagePort };

export type ViewCounts = { renderFps: number; drawMs: number; sourceCount: number; frames: number };
export type FromOutlet = { kind: 'counts'; id: number; counts: ViewCounts } | { kind: 'stalled' };

/** A viewer draws into the canvas that it is given, or else encodes what it draws. */
export type ViewerTask = { canvas?: OffscreenCanvas; encoding?: ImageEncodeOptions };
export type ToViewer = ({ kind: 'task' } & ViewerTask) | { kind: 'frames'; port: MessagePort };
export type ViewedFrame = { frame: VideoFrame; size: Size };
