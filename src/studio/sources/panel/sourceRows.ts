import { Image, Monitor, Type, Video } from 'lucide-react';
import type { IconDrawing } from '../../../ui';
import { isScreenSourceConnected } from '../../capture';
import {
  type CameraSource,
  type CanvasSource,
  type ImageLayer,
  orderedLayerIds,
  type ScreenSource,
  type TextSource,
  textSourceLabel,
} from '../../composition';
import type { StudioActions } from '../../createStudioRuntime';
import type { StudioState } from '../../runtime';
import { isSourceLocked, type SelectionKey, type SourceKind } from '../../scenes';
import { addImageCopy, addTextCopy, COPY_OFFSET, movedBy } from '../clipboard/layerCopies';

export type SourceRowModel = {
  id: string;
  selectionKey: SelectionKey;
  name: string;
  detail: string;
  icon: IconDrawing;
  isLocked: boolean;
  isVisible: boolean;
  /** Why it has no picture. */
  problem?: string | undefined;
  toggle: () => void;
  rename: (name: string) => void;
  /** These two may take their time, and may fail. */
  duplicate: () => unknown;
  remove: () => unknown;
  /** Only while it has lost its capture. */
  reconnect?: () => void;
  edit?: () => void;
  /** Only what can have filters. */
  filters?: { count: number; open: () => void };
  /** Its menu shows and hides it too. */
  hasHideEntry?: boolean;
};

const rowOf = (kind: SourceKind, source: CanvasSource) => ({
  id: source.id,
  selectionKey: `${kind}:${source.id}` as const,
  name: source.name,
  isLocked: isSourceLocked(source),
  isVisible: source.visible !== false,
});

const disconnected = (kind: string, problem: string | undefined, reconnect: () => void) => ({
  detail: `${kind} · reconnect required`,
  isVisible: false,
  problem,
  toggle: reconnect,
  reconnect,
});

const isLive = (stream: MediaStream | null): boolean =>
  stream?.getVideoTracks().some(({ readyState }) => readyState === 'live') ?? false;

export const reconnectCamera = ({ id, deviceId }: CameraSource, actions: StudioActions): void => {
  if (deviceId) actions.setSelectedCameraId(deviceId);
  actions.beginRelink({ kind: 'camera', slotId: id });
  actions.openSourceDialog('camera');
};
export const reconnectScreen = ({ id, captureKind }: ScreenSource, actions: StudioActions): void => {
  actions.beginRelink({ kind: 'screen', slotId: id });
  void actions.openScreenSourcePicker(captureKind);
};

const cameraRow = (camera: CameraSource, actions: StudioActions): SourceRowModel => {
  const { id, deviceId } = camera;
  const row = {
    ...rowOf('camera', camera),
    icon: Video,
    rename: (name: string) => actions.renameCamera(id, name),
    filters: {
      count: camera.filters?.length ?? 0,
      open: () => actions.openSourceFilters({ kind: 'camera', id }),
    },
    duplicate: () => actions.addCamera(deviceId),
    remove: () => actions.removeCamera(id),
  };
  if (camera.enabled && isLive(actions.getCameraStream(id)))
    return { ...row, detail: 'Camera', toggle: () => actions.toggleCamera(id) };
  return { ...row, ...disconnected('Camera', camera.error, () => reconnectCamera(camera, actions)) };
};

const screenRow = (share: ScreenSource, actions: StudioActions): SourceRowModel => {
  const { id } = share;
  const row = {
    ...rowOf('screen', share),
    icon: Monitor,
    rename: (name: string) => actions.renameScreenShareSource(id, name),
    duplicate: () => actions.duplicateScreenShareSource(id),
    remove: () => actions.removeScreenShareSource(id),
  };
  if (isScreenSourceConnected(share, actions.getScreenShareStream(id))) {
    const detail = share.hasAudio ? 'Screen · audio included' : 'Screen';
    return { ...row, detail, toggle: () => actions.toggleScreenShareVisibility(id) };
  }
  return { ...row, ...disconnected('Screen', share.error, () => reconnectScreen(share, actions)) };
};

const textRow = (text: TextSource, actions: StudioActions): SourceRowModel => {
  const { id, content } = text;
  return {
    ...rowOf('text', text),
    icon: Type,
    detail: textSourceLabel(content),
    hasHideEntry: true,
    toggle: () => actions.toggleTextSource(id),
    edit: () => actions.editTextSource(id),
    rename: (wanted) => actions.updateTextSource(id, { name: wanted }),
    duplicate: () => addTextCopy(actions, text, movedBy(text, COPY_OFFSET)),
    remove: () => actions.removeTextSource(id),
  };
};

const imageRow = (image: ImageLayer, actions: StudioActions): SourceRowModel => {
  const { id, url } = image;
  return {
    ...rowOf('image', image),
    name: image.name || 'Image',
    icon: Image,
    // A picture that was too large to be saved comes back without an address.
    ...(url ? { detail: 'Media' } : { detail: 'Media · file missing', problem: 'Add this picture again.' }),
    toggle: () => actions.toggleImageLayerVisibility(id),
    rename: (wanted) => actions.updateImageLayer(id, { name: wanted }),
    duplicate: () => addImageCopy(actions, image),
    remove: () => actions.removeImageLayer(id),
  };
};

export type ListedLayers = Pick<
  StudioState,
  'cameraSources' | 'screenShares' | 'textSources' | 'imageLayers' | 'layerOrder'
>;

/** From front to back. */
export const listSourceRows = (layers: ListedLayers, actions: StudioActions): SourceRowModel[] => {
  const rows = [
    ...layers.cameraSources.map((camera) => cameraRow(camera, actions)),
    ...layers.screenShares.map((share) => screenRow(share, actions)),
    ...layers.textSources.map((text) => textRow(text, actions)),
    ...layers.imageLayers.map((image) => imageRow(image, actions)),
  ];
  const order = orderedLayerIds(layers);
  return rows.sort((a, b) => order.indexOf(b.id) - order.indexOf(a.id));
};
