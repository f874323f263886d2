import type { SourceFilter } from '../filters';
import type { Box, Orientation } from './frame';
import type { MediaMetadata, MediaPlaybackSettings } from './mediaSettings';
import type { OverlayKey } from './overlays';
import type { TextStyle } from './textStyle';

/** A part of a picture, in the picture's unit square. */
export type Crop = Box;

export type SourceBox = Box & {
  /** Degrees about the centre of the box, clockwise. */
  rotation?: number;
  crop?: Crop;
};

/** The fields that every layer on the canvas has. */
export type CanvasSource = SourceBox & {
  id: string;
  name: string;
  /** The operator wants the layer to be seen. */
  visible?: boolean;
  /** A webinar's stage has no tile for it now. */
  offStage?: boolean;
  enabled?: boolean;
  locked?: boolean;
  /** The layer whose media a duplicate shows. */
  mediaOwnerId?: string;
};

/** For a game only windows are offered. */
export type CaptureKind = 'screenShare' | 'gameCapture';

export type ScreenSource = CanvasSource & {
  captureKind?: CaptureKind;
  /** The desktop's current id of the screen or window. Absent while nothing is captured. */
  desktopSourceId?: string;
  desktopSourceName?: string;
  /** The id at the last capture. It identifies the screen until the desktop renumbers its screens. */
  desktopSourceIdHint?: string;
  /** The operator shared it with its sound. */
  withSound?: boolean;
  hasAudio?: boolean;
  audioChannel?: string;
  /** Captured by the window helper, not by the browser. */
  native?: boolean;
  /** The share waits to be matched to a present screen or window. */
  unresolved?: boolean;
  /** It came with a project: only the operator may say which screen it shows. */
  waitsForChoice?: boolean;
  error?: string;
  /** The picture covers its box. */
  fillFrame?: boolean;
  /** The box that the share returns to, and whether it covered that box. */
  fillFrameRestoreBox?: (Box & { fill: boolean }) | null;
  /** The crop with which the Studio has cut away black bars by itself. */
  borderCut?: Crop;
};

export type CameraSource = CanvasSource & {
  deviceId: string;
  deviceLabel?: string;
  /** Where the camera was plugged in. It tells two of one model apart. */
  devicePort?: string;
  filters?: SourceFilter[];
  /** The camera waits to be matched to a present device. */
  unresolved?: boolean;
  /** It came with a project: only the operator may open a camera for it. */
  waitsForChoice?: boolean;
  /** The host of a webinar has stopped their camera, which was seen in this scene. */
  isStopped?: boolean;
  error?: string;
};

export type RemoteSource = CanvasSource & {
  relayId?: string;
  /** The size of the latest picture from the guest. */
  videoWidth?: number;
  videoHeight?: number;
  /**
   * Hidden for now, but with a place in this scene: until the guest is back, or until the operator brings them back.
   */
  awaits?: 'guest' | 'operator';
  /** The operator has hidden it with the eye, which holds when the guest comes back. */
  isHiddenByHand?: boolean;
  error?: string;
};

export type ImageLayer = CanvasSource & {
  url: string;
  /** The picture's copy in the image library. */
  assetPath?: string;
};

export type MediaSource = CanvasSource & {
  kind: 'audio' | 'video';
  filePath?: string;
  metadata?: MediaMetadata;
  settings?: MediaPlaybackSettings;
  /** The position when it was saved. The player keeps the current position, and whether the file is playing. */
  positionSec?: number;
  /** Heard, but not drawn. */
  stageHidden?: boolean;
  /** "Sound only": whenever the film is switched on, it is heard, but not drawn. */
  isSoundOnly?: boolean;
  /** The film has hidden itself at its end, and is visible again when its scene comes back. */
  isOver?: boolean;
  /** It was added during a show, or was off until Play showed it: once it has hidden itself, it stays hidden. */
  playsOnce?: boolean;
  audioChannel?: string;
  filters?: SourceFilter[];
  /** The file is gone. */
  missing?: boolean;
  error?: string;
};

/** `width` and `height` are the size of the page, not of its box. */
export type WebSource = CanvasSource & {
  url: string;
  width: number;
  height: number;
  /** 0 for never. */
  refreshSeconds?: number;
  reloadOnSceneActivation?: boolean;
  interactive?: boolean;
  error?: string;
};

export type TextSource = CanvasSource & {
  content: string;
  style: TextStyle;
  /** Where the text stood before it moved up to stay in the frame. With fewer lines it returns there. */
  raisedFrom?: number;
};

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

export type SourceFlags = { enabled: boolean; visible: boolean; locked: boolean };

/** The layers of a canvas, one list for each kind. */
export type LayerLists = {
  screenShares: ScreenSource[];
  cameraSources: CameraSource[];
  remoteSources: RemoteSource[];
  imageLayers: ImageLayer[];
  mediaSources: MediaSource[];
  webSources: WebSource[];
  textSources: TextSource[];
};
export type LayerList = keyof LayerLists;
export type LayerIn<List extends LayerList> = LayerLists[List][number];

/** Everything on the canvas. Studio's state has the same fields for the scene that is being edited. */
export type Composition = LayerLists & {
  /** Boxes are measured in this orientation's design frame, even after another orientation was chosen for Preview. */
  orientation: Orientation;
  /** The built-in sources, such as `customImage` and the overlays. */
  sources: Record<string, SourceFlags>;
  /** The only camera and the only picture of old workspaces. */
  cameraBox: SourceBox;
  imageBox: SourceBox;
  overlayBoxes: Partial<Record<OverlayKey, SourceBox>>;
  sourceAssetNames: Record<string, string>;
  drawingStrokes: DrawingStroke[];
  continuousBackgroundSourceId: string | null;
  /** Layer ids from back to front. */
  layerOrder: string[];
};

/** True if a layer shows on the canvas. Its source may still be off. */
export const isLayerSeen = ({ visible, offStage }: Pick<CanvasSource, 'visible' | 'offStage'>): boolean =>
  visible === true && !offStage;

/** True if a layer shows on the canvas, and its source is on. */
export const isLayerOn = (layer: Pick<CanvasSource, 'visible' | 'offStage' | 'enabled'>): boolean =>
  isLayerSeen(layer) && layer.enabled !== false;

/** For pictures and web pages, which show unless they have been hidden. */
export const isNotHidden = ({ visible, enabled }: Pick<CanvasSource, 'visible' | 'enabled'>): boolean =>
  visible !== false && enabled !== false;

/**
 * The people in this picture, and the screens that they show. Whether a source is on does not count: the cameras of a
 * scene that has not been opened since the start are still off.
 */
export const peopleIn = ({ cameraSources, remoteSources, screenShares }: Composition): CanvasSource[] =>
  [...cameraSources, ...remoteSources, ...screenShares].filter(isLayerSeen);
export const showsPeople = (composition: Composition): boolean => peopleIn(composition).length > 0;

/** The camera of a webinar's host, who is seen with one camera at a time. */
export const ownCameraOf = ({ cameraSources }: Pick<Composition, 'cameraSources'>): CameraSource | undefined =>
  cameraSources.find(({ visible }) => visible);

/** For the sources that every Studio has, such as the chat box. */
export const isBuiltInShown = ({ sources }: Pick<Composition, 'sources'>, key: string): boolean =>
  Boolean(sources[key]?.enabled && sources[key].visible);
