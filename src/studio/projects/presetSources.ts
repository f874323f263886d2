import { isRecord } from '../../../bridge/reading';
import {
  type Composition,
  listOf,
  type MediaSource,
  normalizeMediaPlaybackSettings,
  type ScreenSource,
  type UnknownRecord,
} from '../composition';
import { newMediaId } from '../media';
import type { StudioState } from '../runtime';
import { renamed } from '../scenes';
import { MEDIA_CHANNEL } from '../sound';

type Clip = Pick<MediaSource, 'id' | 'filePath' | 'settings'>;

const playsTheSame = (one: Clip, other: Clip): boolean =>
  one.filePath === other.filePath &&
  JSON.stringify(normalizeMediaPlaybackSettings(one.settings)) ===
    JSON.stringify(normalizeMediaPlaybackSettings(other.settings));

type Elsewhere = { screens: readonly ScreenSource[]; clips: readonly MediaSource[] };

/**
 * Screens and clips that are used outside the current canvas: in other scenes, on Vero, and in the production that is
 * set aside.
 */
const elsewhere = (
  { scenes, activeScene, setAside }: Pick<StudioState, 'scenes' | 'activeScene' | 'setAside'>,
  onAir: Composition | undefined,
): Elsewhere => {
  const others = [...scenes.filter(({ id }) => id !== activeScene), ...(setAside?.scenes ?? [])];
  const shown = [...others.map(({ composition }) => composition), ...(setAside ? [setAside] : []), onAir];
  return {
    screens: shown.flatMap((composition) => composition?.screenShares ?? []),
    clips: shown.flatMap((composition) => composition?.mediaSources ?? []),
  };
};

/**
 * A preset has the ids that its sources had when it was saved. A clip or shared screen with one id is the same
 * everywhere, so loading the preset would also change it in other scenes and on Vero. If it is used there, it gets a
 * new id here. A clip that plays the same file in the same way keeps its id, and so does a screen that runs on the
 * current canvas.
 */
export const withOwnSources = (
  workspace: UnknownRecord,
  state: Pick<StudioState, 'mediaSources' | 'screenShares' | 'scenes' | 'activeScene' | 'setAside'>,
  onAir?: Composition,
): UnknownRecord => {
  const { screens, clips } = elsewhere(state, onAir);
  const known = [...state.mediaSources, ...clips];
  const strangers = listOf(workspace.mediaSources).filter(
    (clip): clip is Clip =>
      isRecord(clip) && known.some((one) => one.id === clip.id && !playsTheSame(one, clip as Clip)),
  );
  const names = new Map<string, string>();
  for (const { id } of strangers) {
    const own = newMediaId();
    names.set(id, own);
    names.set(`${MEDIA_CHANNEL}${id}`, `${MEDIA_CHANNEL}${own}`);
  }

  const idsOf = (list: readonly unknown[]) =>
    list
      .filter(isRecord)
      .flatMap(({ id, mediaOwnerId }) => [id, mediaOwnerId].filter((one) => typeof one === 'string'));
  const here = idsOf(state.screenShares);
  const taken = idsOf(screens).filter((id) => !here.includes(id));
  for (const id of idsOf(listOf(workspace.screenShares)))
    if (taken.includes(id)) names.set(id, `screen-${crypto.randomUUID()}`);
  return names.size > 0 ? (renamed(workspace, names) as UnknownRecord) : workspace;
};
