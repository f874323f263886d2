import { isSafeAssetPath, type PlannedAsset, type WantedAsset } from '../../../bridge/media/projects';
import { isRecord } from '../../../bridge/reading';
import { localMediaUrl, localPathOf } from '../../config/localMedia';
import { fnv1aHash } from '../../fnv1aHash';
import { type DeviceEntry, matchCamerasToDevices } from '../capture';
import {
  type CameraSource,
  finiteOr,
  type ImageLayer,
  listOf,
  type MediaSource,
  mediaOwnerIdOf,
  normalizeCrop,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
  normalizeTextContent,
  normalizeTextStyle,
  orderedLayerIds,
  type ScreenSource,
  type SourceBox,
  type TextSource,
  type UnknownRecord,
  type WebSource,
} from '../composition';
import { filterAsset, normalizeFilterList, withFilterFiles } from '../filters';
import type { WorkspacePatch } from '../persistence';
import { clampFadeMs } from '../program';
import type { StudioState } from '../runtime';
import { channelsToKeep } from './presetMix';

/**
 * Converts the canvas to a preset that works on any computer, and back. Devices and screens become hints, and pictures
 * become files of the project. A loaded preset is checked like a saved production at a start.
 */

type Writing = { cameras: readonly DeviceEntry[]; plan: (asset: PlannedAsset) => void };
type Reading = {
  cameras: readonly DeviceEntry[];
  /** The path on this computer of each file of the project. */
  files: Readonly<Record<string, string>>;
  restoredWorkspace: (saved: UnknownRecord) => StudioState;
};
/** Converts one kind of source. The result of `read` is checked like a saved source at a start. */
type Kind<Source> = {
  write: (source: Source, writing: Writing) => UnknownRecord;
  read: (saved: UnknownRecord, reading: Reading) => UnknownRecord;
};

const isWebAddress = (url: unknown): url is string => typeof url === 'string' && /^https?:/i.test(url);

const placeOf = ({ x, y, w, h, rotation, crop }: SourceBox) => ({
  x: finiteOr(x, 0),
  y: finiteOr(y, 0),
  w: finiteOr(w, 0),
  h: finiteOr(h, 0),
  ...(Number.isFinite(rotation) && { rotation }),
  ...(crop && { crop: normalizeCrop(crop) }),
});
const layerOf = (source: SourceBox & { id: string; name: string; visible?: boolean; locked?: boolean }) => ({
  id: source.id,
  name: source.name,
  ...placeOf(source),
  visible: source.visible !== false,
  ...(source.locked && { locked: true }),
});

/** LUT files have no media type of their own: browsers call them "application" or plain text. */
const TYPE_ENDINGS: Record<string, string> = {
  jpeg: 'jpg',
  jpg: 'jpg',
  gif: 'gif',
  webp: 'webp',
  application: 'cube',
  text: 'cube',
};

const endingOf = (filePath: string, url: string): string => {
  const [, ending] = /\.([a-z0-9]{2,4})$/i.exec(filePath) ?? [];
  const [, type = ''] = /^data:(?:image\/)?([a-z]+)/i.exec(url) ?? [];
  return ending?.toLowerCase() ?? TYPE_ENDINGS[type.toLowerCase()] ?? 'png';
};
const fileNameOf = (id: string): string => id.replace(/[^A-Za-z0-9_-]+/g, '-').slice(0, 60) || 'asset';

/**
 * Adds the files of the filters to the project. All its presets share one folder, and one filter may have different
 * files in them. So a file is named after its address, and none replaces another.
 */
const filtersForProject = ({ filters = [] }: CameraSource | MediaSource, { plan }: Writing) => {
  const written = withFilterFiles(filters, (address, filter) => {
    if (isWebAddress(address)) return address;
    const filePath = localPathOf(address);
    const path = `assets/filters/${filter.kind}-${fnv1aHash(address).toString(36)}.${endingOf(filePath, address)}`;
    plan({ path, fileName: filter.name, kind: 'media', ...(filePath ? { filePath } : { dataUrl: address }) });
    return path;
  });
  return written.length > 0 && { filters: written };
};
/**
 * Other addresses could show a file of this computer, so they are dropped. The filter then says that its file is
 * missing.
 */
const filtersFromProject = ({ filters }: UnknownRecord, { files }: Reading) => ({
  filters: withFilterFiles(normalizeFilterList(filters), (address) => {
    const file = isSafeAssetPath(address) ? files[address] : undefined;
    return file ? localMediaUrl(file) : isWebAddress(address) ? address : '';
  }),
});

const camera: Kind<CameraSource> = {
  write: (source, writing) => ({
    ...layerOf(source),
    enabled: source.enabled !== false,
    ...(source.aspect && { aspect: source.aspect }),
    ...(source.deviceId && { deviceIdHint: source.deviceId }),
    deviceLabelHint:
      source.deviceLabel || writing.cameras.find(({ deviceId }) => deviceId === source.deviceId)?.label || source.name,
    ...filtersForProject(source, writing),
  }),
  read: ({ deviceIdHint, deviceLabelHint, ...saved }, reading) => {
    const deviceLabel = typeof deviceLabelHint === 'string' ? deviceLabelHint : '';
    const wanted = { id: '', deviceId: typeof deviceIdHint === 'string' ? deviceIdHint : '', deviceLabel };
    const deviceId = matchCamerasToDevices([wanted], reading.cameras)[0]?.device.deviceId ?? '';
    return { ...saved, ...filtersFromProject(saved, reading), deviceLabel, deviceId };
  },
};

const screen: Kind<ScreenSource> = {
  write: (share) => ({
    ...layerOf(share),
    mediaOwnerId: share.mediaOwnerId || share.id,
    captureKind: share.captureKind === 'gameCapture' ? 'gameCapture' : 'screenShare',
    desktopSourceIdHint: share.desktopSourceId || share.desktopSourceIdHint,
    hasAudio: share.hasAudio === true,
    ...(share.audioChannel && { audioChannel: share.audioChannel }),
    ...(share.native && { native: true }),
    ...(share.fillFrame && { fillFrame: true, fillFrameRestoreBox: share.fillFrameRestoreBox }),
    ...(share.borderCut && { borderCut: share.borderCut }),
  }),
  read: (saved) => saved,
};

const image: Kind<ImageLayer> = {
  write: (layer, { plan }) => {
    const { id, name, url, assetPath } = layer;
    const written = { ...layerOf(layer), enabled: layer.enabled !== false };
    if (isWebAddress(url) && !assetPath) return { ...written, url };
    const filePath = assetPath || localPathOf(url);
    const ending = endingOf(filePath, url);
    // As for filters: an earlier preset may have another picture in this layer.
    const path = `assets/images/${fileNameOf(id)}-${fnv1aHash(filePath || url).toString(36)}.${ending}`;
    const fileName = name || `${id}.${ending}`;
    plan({ path, fileName, kind: 'image', ...(filePath ? { filePath } : { dataUrl: url }) });
    return { ...written, assetPath: path };
  },
  read: ({ url, assetPath, ...saved }, { files }) => {
    const file = isSafeAssetPath(assetPath) ? files[assetPath] : undefined;
    if (file) return { ...saved, url: localMediaUrl(file), assetPath: file };
    return { ...saved, url: !assetPath && isWebAddress(url) ? url : '' };
  },
};

const text: Kind<TextSource> = {
  write: (source) => ({
    ...layerOf(source),
    content: normalizeTextContent(source.content),
    style: normalizeTextStyle(source.style),
  }),
  read: (saved) => saved,
};

const web: Kind<WebSource> = {
  write: (page) => ({
    ...layerOf(page),
    url: page.url,
    width: page.width || 1920,
    height: page.height || 1080,
    refreshSeconds: page.refreshSeconds || 0,
    reloadOnSceneActivation: page.reloadOnSceneActivation === true,
    interactive: page.interactive === true,
  }),
  read: ({ url, ...saved }) => ({
    ...saved,
    // Other addresses could show a file of this computer.
    url: isWebAddress(url) ? url : '',
    // A new id: a page that already runs under the old one may show another address by now.
    mediaOwnerId: `web-${crypto.randomUUID()}`,
  }),
};

const media: Kind<MediaSource> = {
  write: (source, writing) => ({
    ...layerOf(source),
    filePath: source.filePath,
    kind: source.kind === 'audio' ? 'audio' : 'video',
    ...(source.stageHidden && { stageHidden: true }),
    ...(source.isOver && { isOver: true }),
    ...(source.playsOnce && { playsOnce: true }),
    metadata: normalizeMediaMetadata(source.metadata),
    settings: normalizeMediaPlaybackSettings(source.settings),
    positionSec: Math.max(0, finiteOr(source.positionSec, 0)),
    ...filtersForProject(source, writing),
  }),
  read: (saved, reading) => ({ ...saved, ...filtersFromProject(saved, reading) }),
};

const KINDS = {
  cameraSources: camera,
  screenShares: screen,
  imageLayers: image,
  textSources: text,
  webSources: web,
  mediaSources: media,
} as { [List in 'cameraSources' | 'imageLayers']: Kind<never> } & Record<string, Kind<never>>;

/** Thousands of new layers at once would hold up the picture for seconds. */
const MOST_LAYERS = 500;

export const refuseTooManyLayers = (canvas: object): void => {
  const lists = canvas as UnknownRecord;
  const count = Object.keys(KINDS).reduce((sum, list) => sum + listOf(lists[list]).length, 0);
  if (count > MOST_LAYERS) throw new Error(`A preset holds up to ${MOST_LAYERS} layers. This one has ${count}.`);
};

const translateLists = (translate: (kind: Kind<never>, list: string) => unknown[]) =>
  Object.fromEntries(Object.entries(KINDS).map(([list, kind]) => [list, translate(kind, list)]));

export const workspaceToPortablePreset = (state: StudioState): { workspace: UnknownRecord; assets: PlannedAsset[] } => {
  const assets: PlannedAsset[] = [];
  const plan = (asset: PlannedAsset) => {
    if (!assets.some(({ path }) => path === asset.path)) assets.push(asset);
  };
  const writing: Writing = { cameras: state.cameras, plan };
  const lists = translateLists((kind, list) =>
    (state[list as keyof StudioState] as never[]).map((source) => kind.write(source, writing)),
  );
  const workspace = {
    // Older Studios read these two. Loading a preset changes neither.
    studioScreenMode: state.studioScreenMode,
    screenShareSound: state.screenShareSound,
    activeScene: state.activeScene,
    streamTitle: state.streamTitle,
    cameraBox: placeOf(state.cameraBox),
    imageBox: placeOf(state.imageBox),
    ...lists,
    continuousBackgroundSourceId: state.continuousBackgroundSourceId,
    overlayBoxes: state.overlayBoxes,
    aspectLayouts: state.aspectLayouts,
    layerOrder: orderedLayerIds(state),
    sources: state.sources,
    sourceOrder: state.sourceOrder,
    sourceCustomNames: state.sourceCustomNames,
    sourceAssetNames: Object.fromEntries(
      Object.entries(state.sourceAssetNames).filter(([, name]) => !/^data:/i.test(name) && !localPathOf(name)),
    ),
    drawingStrokes: state.drawingStrokes,
    drawingColor: state.drawingColor || '#ffffff',
    drawingSize: finiteOr(state.drawingSize, 4),
    channels: channelsToKeep(state.channels),
    quality: state.quality,
    fadeSeconds: state.fadeSeconds,
    screenShareMode: state.screenShareMode,
  };
  return { workspace, assets };
};

/** Lists the files that a preset needs from its project, each once. */
export const assetsOfPreset = (workspace: UnknownRecord): WantedAsset[] => {
  const images = listOf(workspace.imageLayers)
    .filter(isRecord)
    .map(({ assetPath, name }) => ({ path: assetPath, name }));
  const filters = [...listOf(workspace.cameraSources), ...listOf(workspace.mediaSources)]
    .filter(isRecord)
    .flatMap((source) => normalizeFilterList(source.filters))
    .map((filter) => ({ path: filterAsset(filter)?.address, name: filter.name }));
  const wanted = [...images, ...filters].flatMap(({ path, name }) =>
    isSafeAssetPath(path) ? { path, fileName: typeof name === 'string' && name ? name : 'image' } : [],
  );
  return [...new Map(wanted.map((asset) => [asset.path, asset])).values()];
};

const likeIn = <Field extends keyof StudioState>(saved: UnknownRecord, fields: readonly Field[], type: string) =>
  Object.fromEntries(
    fields.filter((field) => typeof saved[field] === type && saved[field] !== Infinity).map((f) => [f, saved[f]]),
  ) as Partial<Pick<StudioState, Field>>;

/** Cameras and screens of a preset stay closed until the operator chooses them, even if they made the preset themselves. */
const waiting = <Source extends CameraSource | ScreenSource>(source: Source): Source => ({
  ...source,
  unresolved: true,
  waitsForChoice: true,
});

/** The change that a preset makes to the current scene. */
export const presetToWorkspacePatch = (workspace: UnknownRecord, reading: Reading): WorkspacePatch => {
  const lists = translateLists((kind, list) =>
    listOf(workspace[list])
      .filter(isRecord)
      .map((source) => kind.read(source, reading)),
  );
  const restored = reading.restoredWorkspace({ ...workspace, ...lists, scenes: [], activeScene: '' });
  const { cameraSources, screenShares, imageLayers, textSources, webSources, mediaSources } = restored;
  const sources = [...cameraSources, ...screenShares, ...imageLayers, ...textSources, ...webSources, ...mediaSources];
  const known = new Set([
    ...sources.map(({ id }) => id),
    ...Object.keys(restored.overlayBoxes),
    'legacy-image',
    'strokes',
  ]);
  const { continuousBackgroundSourceId: background, fadeSeconds } = workspace;
  const picture = imageLayers.find(({ url }) => url)?.url;

  return {
    streamTitle: restored.streamTitle,
    cameraBox: restored.cameraBox,
    imageBox: restored.imageBox,
    cameraSources: cameraSources.map(waiting),
    screenShares: screenShares.map(waiting),
    imageLayers,
    textSources,
    webSources,
    mediaSources,
    continuousBackgroundSourceId: typeof background === 'string' && known.has(background) ? background : null,
    overlayBoxes: restored.overlayBoxes,
    aspectLayouts: restored.aspectLayouts,
    layerOrder: restored.layerOrder.filter((id) => known.has(id)),
    sources: restored.sources,
    sourceOrder: restored.sourceOrder,
    sourceCustomNames: restored.sourceCustomNames,
    sourceAssetNames: { ...restored.sourceAssetNames, ...(picture && { customImage: picture }) },
    drawingStrokes: restored.drawingStrokes,
    ...(isRecord(workspace.quality) && { quality: restored.quality }),
    ...likeIn(workspace, ['drawingColor', 'screenShareMode'], 'string'),
    ...likeIn(workspace, ['drawingSize'], 'number'),
    ...(typeof fadeSeconds === 'number' && { fadeSeconds: clampFadeMs(fadeSeconds * 1000) / 1000 }),
  };
};

/**
 * An overlay shows the page that already runs here with its address and size, so that viewers do not read 0:0 again. A
 * canvas shows each page once.
 */
export const withRunningPages = (saved: readonly WebSource[], running: readonly WebSource[]): WebSource[] => {
  const taken = new Set<string>();
  return saved.map((overlay) => {
    const { url, width, height } = overlay;
    const isFree = (page: WebSource) => !taken.has(mediaOwnerIdOf(page));
    const page = running.find((one) => one.url === url && one.width === width && one.height === height && isFree(one));
    if (!page) return overlay;
    taken.add(mediaOwnerIdOf(page));
    return { ...overlay, mediaOwnerId: mediaOwnerIdOf(page) };
  });
};

/** A screen that already runs in the same slot stays, since the operator has chosen it there. */
export const withRunningScreens = (saved: readonly ScreenSource[], running: readonly ScreenSource[]): ScreenSource[] =>
  saved.map((slot) => {
    const share = running.find(({ id, unresolved }) => id === slot.id && !unresolved);
    if (!share) return slot;
    const { desktopSourceId, desktopSourceName, withSound, hasAudio, audioChannel, captureKind } = share;
    const identity = { desktopSourceId, desktopSourceName, withSound, hasAudio, audioChannel, captureKind };
    return { ...slot, ...identity, unresolved: undefined, waitsForChoice: undefined, error: undefined };
  });
