import { isRecord, textOf } from '../../../bridge/reading';
import {
  type Composition,
  listOf,
  type MediaSource,
  mediaOwnerIdOf,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
  type ScreenSource,
  type UnknownRecord,
  type WebSource,
} from '../composition';
import { mediaFileName, newMediaId, withFoundFile } from '../media';
import type { StudioState } from '../runtime';
import { canvasesOf, renamed, waitingScenes } from '../scenes';
import { MEDIA_CHANNEL } from '../sound';

type Clip = Pick<MediaSource, 'id' | 'filePath' | 'settings'>;

const playsTheSame = (one: Clip, other: Clip): boolean =>
  one.filePath === other.filePath &&
  JSON.stringify(normalizeMediaPlaybackSettings(one.settings)) ===
    JSON.stringify(normalizeMediaPlaybackSettings(other.settings));

/** The canvases that loading a preset must not touch: other scenes, Vero, and the production that is set aside. */
const otherCanvases = (state: StudioState, onAir: Composition | undefined): Composition[] => [
  ...waitingScenes(state).map(({ composition }) => composition),
  ...(state.setAside ? canvasesOf(state.setAside) : []),
  ...(onAir ? [onAir] : []),
];

const idsOf = (list: readonly unknown[]): string[] =>
  list.filter(isRecord).flatMap(({ id, mediaOwnerId }) => [id, mediaOwnerId].filter((one) => typeof one === 'string'));

const clipsHere = (state: StudioState, onAir: Composition | undefined): MediaSource[] =>
  [state, ...otherCanvases(state, onAir)].flatMap(({ mediaSources }) => mediaSources ?? []);

/**
 * The file of a preset's clip may lie elsewhere on this computer. Returns the clip with the file that the operator has
 * chosen for it in another scene, if there is one.
 */
export const withFileChosenHere = (
  clip: UnknownRecord,
  state: StudioState,
  onAir?: Composition,
): MediaSource | undefined => {
  const filePath = textOf(clip.filePath);
  const isChosen = (one: MediaSource) =>
    one.id === clip.id &&
    !one.missing &&
    one.filePath !== filePath &&
    mediaFileName(one.filePath ?? '') === mediaFileName(filePath);
  const found = clipsHere(state, onAir).find(isChosen);
  if (!found?.filePath) return undefined;
  const file = { filePath: found.filePath, metadata: normalizeMediaMetadata(found.metadata) };
  return withFoundFile(clip as MediaSource, file);
};

/**
 * A preset has the ids that its sources had when it was saved. A camera, screen or clip with one id is the same
 * everywhere, so loading the preset would also change it in other scenes and on Vero. If it is used there, it gets a
 * new id here. A clip that plays the same file in the same way keeps its id, and so does a screen that runs on the
 * current canvas.
 */
export const withOwnSources = (workspace: UnknownRecord, state: StudioState, onAir?: Composition): UnknownRecord => {
  const others = otherCanvases(state, onAir);
  const names = new Map<string, string>();
  const known = clipsHere(state, onAir);
  const strangers = listOf(workspace.mediaSources).filter(
    (clip): clip is Clip =>
      isRecord(clip) && known.some((one) => one.id === clip.id && !playsTheSame(one, clip as Clip)),
  );
  for (const { id } of strangers) {
    const own = newMediaId();
    names.set(id, own);
    names.set(`${MEDIA_CHANNEL}${id}`, `${MEDIA_CHANNEL}${own}`);
  }

  const running = idsOf(state.screenShares.filter(({ unresolved }) => !unresolved));
  const taken = {
    camera: idsOf(others.flatMap(({ cameraSources }) => cameraSources ?? [])),
    screen: idsOf(others.flatMap(({ screenShares }) => screenShares ?? [])).filter((id) => !running.includes(id)),
  };
  for (const id of idsOf(listOf(workspace.cameraSources)))
    if (taken.camera.includes(id)) names.set(id, `camera-${crypto.randomUUID()}`);
  for (const id of idsOf(listOf(workspace.screenShares)))
    if (taken.screen.includes(id)) names.set(id, `screen-${crypto.randomUUID()}`);
  return names.size > 0 ? (renamed(workspace, names) as UnknownRecord) : workspace;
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
