import { isRecord } from '../../../bridge/reading';
import { listOf, type MediaSource, normalizeMediaPlaybackSettings, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import { MEDIA_CHANNEL } from '../sound';

type Clip = Pick<MediaSource, 'id' | 'filePath' | 'settings'>;

const playsTheSame = (one: Clip, other: Clip): boolean =>
  one.filePath === other.filePath &&
  JSON.stringify(normalizeMediaPlaybackSettings(one.settings)) ===
    JSON.stringify(normalizeMediaPlaybackSettings(other.settings));

const renamed = (value: unknown, names: ReadonlyMap<string, string>): unknown => {
  if (typeof value === 'string') return names.get(value) ?? value;
  if (Array.isArray(value)) return value.map((item) => renamed(item, names));
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [names.get(key) ?? key, renamed(item, names)]));
};

/**
 * A clip is the same in all scenes and on Vero. One that the preset plays from another file, or in another way, becomes a
 * clip of its own, or what the audience sees would change with the preset.
 */
export const withOwnClips = (
  workspace: UnknownRecord,
  { mediaSources, scenes }: Pick<StudioState, 'mediaSources' | 'scenes'>,
  newId: () => string,
): UnknownRecord => {
  const known = [mediaSources, ...scenes.map(({ composition }) => composition.mediaSources)].flat();
  const strangers = listOf(workspace.mediaSources).filter(
    (clip): clip is Clip =>
      isRecord(clip) && known.some((one) => one.id === clip.id && !playsTheSame(one, clip as Clip)),
  );
  const names = strangers.flatMap(({ id }): [string, string][] => {
    const own = newId();
    return [
      [id, own],
      [`${MEDIA_CHANNEL}${id}`, `${MEDIA_CHANNEL}${own}`],
    ];
  });
  return names.length > 0 ? (renamed(workspace, new Map(names)) as UnknownRecord) : workspace;
};
