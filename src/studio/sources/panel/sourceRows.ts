import {
  Cable,
  ExternalLink,
  Eye,
  EyeOff,
  FileHeadphone,
  Film,
  Globe,
  Image,
  Link,
  Monitor,
  MousePointerClick,
  RotateCcw,
  RotateCw,
  Type,
  UserRound,
  Video,
} from 'lucide-react';
import type { IconDrawing, MenuEntry } from '../../../ui';
import { type Capture, isOpeningAgain, isScreenSourceConnected } from '../../capture';
import {
  type CameraSource,
  type CanvasSource,
  type ImageLayer,
  type LayerList,
  type MediaSource,
  orderedLayerIds,
  type RemoteSource,
  type ScreenSource,
  type TextSource,
  textSourceLabel,
  type WebSource,
} from '../../composition';
import type { Guests } from '../../guests';
import { formatMediaClock, type Media, mediaVisibilityMode } from '../../media';
import {
  findRtmpInput,
  guestNameOf,
  isGuestGone,
  isScreenRelayId,
  partOf,
  type RelayRecord,
  remoteLayerId,
  rtmpInputStatusText,
} from '../../remote';
import type { StudioState } from '../../runtime';
import {
  type CanvasActions,
  duplicationRuleOf,
  isSourceLocked,
  type SelectionKey,
  type SourceKind,
} from '../../scenes';
import { MEDIA_CHANNEL, SYSTEM_AUDIO_CHANNEL } from '../../sound';
import type { WebOverlays } from '../../webOverlays';
import { addImageCopy, addTextCopy, COPY_OFFSET, movedBy } from '../clipboard/layerCopies';
import type { SourceDialogs } from '../createSourceDialogs';
import type { LastLayer } from './removal';

/** The areas whose actions the rows call. */
export type RowActions = {
  canvas: CanvasActions;
  capture: Capture['actions'];
  media: Media['actions'];
  isPlaying: (clipId: string) => boolean;
  webOverlays: WebOverlays['actions'];
  dialogs: SourceDialogs['actions'];
  guests: Guests['actions'];
  /** The layers of all guests as they are now. */
  guestLayers: () => readonly RemoteSource[];
};

export type SourceRowModel = {
  id: string;
  selectionKey: SelectionKey;
  name: string;
  detail: string;
  icon: IconDrawing;
  isLocked: boolean;
  isVisible: boolean;
  /** The reason why it has no picture. */
  problem?: string;
  toggle: () => void;
  rename: (name: string) => void;
  /** Both may take a while, and may fail. */
  duplicate?: () => unknown;
  remove: () => unknown;
  /** The guest or encoder that it shows. Deleting the last of its layers removes it for good. */
  owner?: { relayId: string; ends: LastLayer };
  /** The reason why it cannot be duplicated. */
  whyNoCopy?: string;
  /** The words of a text, or the address of a picture. In a copied scene, the same layer may have others. */
  shows?: string;
  /** Set while it has lost its camera or screen. */
  reconnect?: () => void;
  edit?: () => void;
  /** Set if it can have filters. */
  filters?: { count: number; open: () => void };
  /** Lets the operator use the web page. */
  interact?: () => void;
  /** The menu also has an entry to show or hide it. */
  hasHideEntry?: boolean;
  /** The name of the eye button, if it does more than show and hide. */
  eyeLabel?: string;
  /** The guest of this row. A badge says when nobody hears them. */
  relayId?: string;
  /** A guest who waits to join, and has a row of their own for that. */
  isAtDoor?: boolean;
  /** The mixer channel with its sound. */
  channel?: string;
  isHeardOnly?: boolean;
  /** Further entries of its menu. */
  entries?: readonly MenuEntry[];
};

const rowOf = (kind: SourceKind, source: CanvasSource) => ({
  id: source.id,
  selectionKey: `${kind}:${source.id}` as const,
  name: source.name,
  isLocked: isSourceLocked(source),
  isVisible: source.visible !== false,
});

/** The eye reconnects it. The menu hides it meanwhile, so that it does not appear when its source is back. */
const disconnected = (
  kind: 'Camera' | 'Screen',
  { name, visible, error }: CameraSource | ScreenSource,
  reconnect: () => void,
  toggle: () => void,
) => ({
  detail: `${kind} · reconnect required`,
  isVisible: false,
  problem: error,
  eyeLabel: `Reconnect ${name}`,
  toggle: reconnect,
  reconnect,
  entries: [{ label: visible ? 'Hide' : 'Show', icon: visible ? Eye : EyeOff, onSelect: toggle }],
});

const isLive = (stream: MediaStream | null): boolean =>
  stream?.getVideoTracks().some(({ readyState }) => readyState === 'live') ?? false;

type Reconnecting = Pick<RowActions, 'capture' | 'dialogs'>;
export const reconnectCamera = ({ id }: CameraSource, { capture, dialogs }: Reconnecting): void => {
  capture.beginRelink({ kind: 'camera', slotId: id });
  dialogs.openSourceDialog('camera');
};
export const reconnectScreen = ({ id, captureKind }: ScreenSource, { capture }: Reconnecting): void => {
  capture.beginRelink({ kind: 'screen', slotId: id });
  void capture.openScreenSourcePicker(captureKind);
};

const filterEntry = (
  kind: 'camera' | 'media',
  { id, filters = [] }: CameraSource | MediaSource,
  actions: RowActions,
) => ({
  count: filters.length,
  open: () => actions.dialogs.openSourceFilters({ kind, id }),
});

const cameraRow = (camera: CameraSource, actions: RowActions): SourceRowModel => {
  const { canvas, capture } = actions;
  const { id, deviceId, waitsForChoice } = camera;
  const row = {
    ...rowOf('camera', camera),
    icon: Video,
    rename: (name: string) => canvas.renameCamera(id, name),
    filters: filterEntry('camera', camera, actions),
    // Without a device, the system's own camera would open.
    ...(deviceId && !waitsForChoice
      ? { duplicate: () => capture.addCamera(deviceId, camera) }
      : { whyNoCopy: 'Reconnect this camera before you duplicate it.' }),
    remove: () => canvas.removeCamera(id),
  };
  const toggle = () => canvas.toggleCamera(id);
  if (camera.enabled && isLive(canvas.getCameraStream(id))) return { ...row, detail: 'Camera', toggle };
  const waiting = disconnected('Camera', camera, () => reconnectCamera(camera, actions), toggle);
  return { ...row, ...waiting, ...(isOpeningAgain(camera) && { detail: 'Camera · opens again' }) };
};

const screenRow = (share: ScreenSource, actions: RowActions): SourceRowModel => {
  const { canvas } = actions;
  const { id } = share;
  const row = {
    ...rowOf('screen', share),
    icon: Monitor,
    ...(share.hasAudio && { channel: SYSTEM_AUDIO_CHANNEL }),
    rename: (name: string) => canvas.renameScreenShareSource(id, name),
    duplicate: () => canvas.duplicateScreenShareSource(id),
    remove: () => canvas.removeScreenShareSource(id),
  };
  const toggle = () => canvas.toggleScreenShareVisibility(id);
  if (isScreenSourceConnected(share, canvas.getScreenShareStream(id)))
    return { ...row, detail: share.hasAudio ? 'Screen · audio included' : 'Screen', toggle };
  return { ...row, ...disconnected('Screen', share, () => reconnectScreen(share, actions), toggle) };
};

const webRow = (page: WebSource, { canvas, webOverlays, dialogs }: RowActions): SourceRowModel => {
  const { id, error } = page;
  const interact = () => webOverlays.interactWithWebOverlay(id);
  return {
    ...rowOf('web', page),
    icon: Globe,
    detail: error ? `Web overlay · ${error}` : 'Web overlay',
    problem: error,
    hasHideEntry: true,
    whyNoCopy: duplicationRuleOf('web').reason,
    interact,
    entries: [
      { label: 'Interact', icon: MousePointerClick, onSelect: interact },
      { label: 'Open in Browser', icon: ExternalLink, onSelect: () => webOverlays.openWebOverlayInBrowser(id) },
      { label: 'Refresh', icon: RotateCw, onSelect: () => dialogs.refreshWebOverlay(id) },
    ],
    toggle: () => canvas.toggleWebSource(id),
    edit: () => dialogs.editWebOverlay(id),
    rename: (name) => void webOverlays.updateWebSourceSettings(id, { name }),
    remove: () => canvas.removeWebSource(id),
  };
};

const textRow = (text: TextSource, { canvas, dialogs }: RowActions): SourceRowModel => {
  const { id, content } = text;
  return {
    ...rowOf('text', text),
    icon: Type,
    shows: content,
    detail: textSourceLabel(content),
    hasHideEntry: true,
    toggle: () => canvas.toggleTextSource(id),
    edit: () => dialogs.editTextSource(id),
    rename: (wanted) => canvas.updateTextSource(id, { name: wanted }),
    duplicate: () => addTextCopy(canvas, text, movedBy(text, COPY_OFFSET)),
    remove: () => canvas.removeTextSource(id),
  };
};

const imageRow = (image: ImageLayer, { canvas, dialogs }: RowActions): SourceRowModel => {
  const { id, url } = image;
  return {
    ...rowOf('image', image),
    name: image.name || 'Image',
    icon: Image,
    shows: url,
    // A picture that was too large to be saved has no address after a restart.
    ...(url ? { detail: 'Media' } : { detail: 'Media · file missing', problem: 'Add this picture again.' }),
    toggle: () => canvas.toggleImageLayerVisibility(id),
    rename: (wanted) => canvas.updateImageLayer(id, { name: wanted }),
    duplicate: () => addImageCopy(canvas, image),
    entries: [{ label: 'Replace picture', icon: Link, onSelect: () => dialogs.choosePictureFor(id) }],
    remove: () => canvas.removeImageLayer(id),
  };
};

const mediaRow = (clip: MediaSource, actions: RowActions): SourceRowModel => {
  const { canvas, media, dialogs, isPlaying } = actions;
  const { id, kind, missing, error, metadata, isSoundOnly = false } = clip;
  const mode = mediaVisibilityMode(clip);
  const isAudio = kind === 'audio';
  const eyeLabels = {
    on: isAudio ? 'Hide the player, keep the sound' : isPlaying(id) ? 'Hide the picture, keep the sound' : undefined,
    playing: 'Switch off the sound, too',
    off: isSoundOnly ? 'Switch on the sound' : 'Show',
  };
  const duration = metadata && metadata.durationSec > 0 && formatMediaClock(metadata.durationSec);
  const detail = [error || (isAudio ? 'Audio file' : 'Video file'), duration, metadata?.hasAudio && 'audio'];
  return {
    ...rowOf('media', clip),
    icon: isAudio ? FileHeadphone : Film,
    detail: missing ? 'Media · file missing' : ['Media', ...detail].filter(Boolean).join(' · '),
    isVisible: mode !== 'off',
    isHeardOnly: mode === 'playing',
    channel: `${MEDIA_CHANNEL}${id}`,
    problem: error,
    hasHideEntry: true,
    eyeLabel: eyeLabels[mode],
    toggle: () => media.toggleMediaSource(id),
    edit: () => dialogs.editMediaSource(id),
    ...(!isAudio && { filters: filterEntry('media', clip, actions) }),
    entries: [
      {
        label: missing ? 'Relink media file' : 'Replace media file',
        icon: Link,
        onSelect: () => void media.relinkMediaSource(id),
      },
      { label: 'Restart', icon: RotateCcw, onSelect: () => media.sendMediaCommand(id, { type: 'restart' }) },
      ...(!isAudio && metadata?.hasAudio
        ? [
            {
              label: 'Sound only',
              isChecked: isSoundOnly,
              onSelect: () => media.setSoundOnly(id, !isSoundOnly),
            },
          ]
        : []),
    ],
    rename: (name) => media.updateMediaSourceSettings(id, { name }),
    remove: () => canvas.removeMediaSource(id),
    whyNoCopy: duplicationRuleOf('media').reason,
  };
};

/** When an encoder stops, its last picture stays on Vero and looks like a quiet scene, so the row says so. */
const describeEncoder = (encoder: RelayRecord) =>
  encoder.activated && !encoder.inputReady
    ? {
        detail: `RTMP input · ${rtmpInputStatusText(encoder)}`,
        problem: 'The encoder has stopped sending, so its last picture stays. Start its stream again.',
      }
    : { detail: 'RTMP input' };

const isAtDoor = (guest: RelayRecord): boolean =>
  Boolean(guest.contributionId) && guest.admissionStatus === 'pending' && !isGuestGone(guest);

/** Guests who have left keep their rows until the show ends, which may be twelve speakers. */
const describeGuest = (guest: RelayRecord | undefined) =>
  guest ? { detail: 'Remote contribution', isAtDoor: isAtDoor(guest) } : { detail: 'Remote contribution · not here' };

const guestRow = (
  guest: RemoteSource,
  { canvas, guests, guestLayers }: RowActions,
  relays: readonly RelayRecord[],
  layers: readonly RemoteSource[],
): SourceRowModel => {
  const { id, relayId = '' } = guest;
  const relay = relays.find((one) => one.id === relayId);
  const isOnly = layers.filter((layer) => layer.relayId === relayId).length === 1;
  const encoder = findRtmpInput(relays);
  const isEncoder = relayId !== '' && relayId === encoder?.id;
  const hasOthers = () => guestLayers().some((other) => other.relayId === relayId && other.id !== id);
  return {
    ...rowOf('remote', guest),
    ...(isEncoder
      ? { icon: Cable, ...describeEncoder(encoder) }
      : { icon: UserRound, ...describeGuest(relay), relayId }),
    // A guest may come back under another name. A screen keeps the one that the operator has given it.
    ...(relay && !isEncoder && isOnly && !isScreenRelayId(relayId) && { name: guestNameOf(relay) || guest.name }),
    toggle: () => void guests.toggleRemoteSource(id),
    rename: (name) => {
      canvas.updateRemoteSourceBox(id, { name });
      // If the guest has several layers, each can have its own name.
      if (!hasOthers()) guests.renameRelaySource(relayId, name);
    },
    duplicate: () => guests.duplicateRemoteSource(id),
    // Several layers are deleted one after the other, so only now is it known which is the last.
    remove: () => (hasOthers() ? guests.removeRemoteSource(id) : guests.revokeRemoteCameraSlot(relayId)),
    // Deleting a screen that a guest shares only takes it out of the picture.
    ...(!isScreenRelayId(relayId) && { owner: { relayId, ends: isEncoder ? 'input' : 'guest' } }),
  };
};

/**
 * The people who wait at the door. They have no layer yet, or only the hidden one from before. The eye lets them in, on
 * one screen straight onto Vero.
 */
export const listDoorRows = (
  state: Pick<StudioState, 'relays' | 'system' | 'remoteProduction'>,
  { guests }: Pick<RowActions, 'guests'>,
): SourceRowModel[] =>
  state.relays
    .filter((relay) => isAtDoor(relay) && partOf(relay, state) === 'by group')
    .map((relay) => {
      const { id: relayId } = relay;
      const id = remoteLayerId(relayId);
      const name = guestNameOf(relay);
      return {
        id,
        selectionKey: `remote:${id}`,
        name,
        detail: 'Waiting to join',
        icon: UserRound,
        isLocked: false,
        isVisible: false,
        isAtDoor: true,
        relayId,
        eyeLabel: `Let ${name} in`,
        // The question about them shows the failure.
        toggle: () => void guests.setGuestAdmission(relayId, 'approved').catch(() => {}),
        rename: (wanted) => guests.renameRelaySource(relayId, wanted),
        remove: () => guests.revokeRemoteCameraSlot(relayId),
        owner: { relayId, ends: 'guest' },
      };
    });

export type ListedLayers = Pick<StudioState, LayerList | 'layerOrder'>;

/** The rows from front to back. */
export const listSourceRows = (
  layers: ListedLayers,
  actions: RowActions,
  relays: readonly RelayRecord[] = [],
): SourceRowModel[] => {
  const rows: Record<LayerList, SourceRowModel[]> = {
    cameraSources: layers.cameraSources.map((camera) => cameraRow(camera, actions)),
    screenShares: layers.screenShares.map((share) => screenRow(share, actions)),
    webSources: layers.webSources.map((page) => webRow(page, actions)),
    mediaSources: layers.mediaSources.map((clip) => mediaRow(clip, actions)),
    textSources: layers.textSources.map((text) => textRow(text, actions)),
    remoteSources: layers.remoteSources.map((guest) => guestRow(guest, actions, relays, layers.remoteSources)),
    imageLayers: layers.imageLayers.map((image) => imageRow(image, actions)),
  };
  const order = orderedLayerIds(layers);
  return Object.values(rows)
    .flat()
    .sort((a, b) => order.indexOf(b.id) - order.indexOf(a.id));
};
