import type { Box } from './frame';
import type { TextStyle } from './textStyle';

/** A part of a picture, in the picture's unit square. */
export type Crop = Box;

export type SourceBox = Box & {
  /** Degrees about the centre of the box, clockwise. */
  rotation?: number;
  crop?: Crop;
};

/** What every layer on the canvas has, whatever it shows. */
export type CanvasSource = SourceBox & {
  id: string;
  name: string;
  visible?: boolean;
  enabled?: boolean;
  locked?: boolean;
  /** The layer whose media a duplicate shows. */
  mediaOwnerId?: string;
};

export type SourceFilter = {
  id: string;
  kind: string;
  name: string;
  enabled: boolean;
  settings: Record<string, number | string | boolean>;
};

export type ScreenSource = CanvasSource & { fillFrame?: boolean };

export type CameraSource = CanvasSource & {
  deviceId: string;
  deviceLabel?: string;
  filters?: SourceFilter[];
  /** The camera waits to be matched to a present device. */
  unresolved?: boolean;
  error?: string;
};

export type RemoteSource = CanvasSource & { relayId?: string; videoWidth?: number; videoHeight?: number };

export type ImageLayer = CanvasSource & { url: string; assetPath?: string };

export type MediaSource = CanvasSource & {
  kind: 'audio' | 'video';
  stageHidden?: boolean;
  filters?: SourceFilter[];
};

/** `width` and `height` are the size of the page, not of its box. */
export type WebSource = CanvasSource & { url: string; width: number; height: number };

export type TextSource = CanvasSource & { content: string; style: TextStyle };

export type DrawingBrush = 'pen' | 'marker' | 'pencil';

export type DrawingStroke = {
  id: string;
  tool: 'draw' | 'erase';
  color: string;
  /** In 1/960 of the canvas width, in either orientation. */
  size: number;
  brush?: DrawingBrush;
  /** In fractions of the frame's width and height. */
  points: { x: number; y: number }[];
};
