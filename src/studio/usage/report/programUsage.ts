/*
 * Reduces a composition and the sound channels to plain lists, numbers and flags. `programUsageOf`
 * walks the layers of the program and groups source ids by feature, while `soundUsageOf` judges
 * microphones and computer audio by their channels. Neither keeps state, so the broadcast report
 * can call them for each sample and add up the time itself.
 */
import type { Composition, DrawnOverlayKey } from '../../composition';
import { buildProgramLayers, type ProgramLayer } from '../../drawing';
import type { StudioState } from '../../runtime';
import { isSilent, MASTER_CHANNEL, MICROPHONE_CHANNEL } from '../../sound';

export const FEATURES = [
  'cameras',
  'screenShares',
  'images',
  'videos',
  'audioFiles',
  'webOverlays',
  'texts',
  'guestsOnScreen',
] as const;
export type Feature = (typeof FEATURES)[number];

/**
 * Overlays and strokes have no entry, since they are recorded in fields of their own. Audio files
 * are missing too, as they are read from the media sources.
 */
const FEATURE_OF: Partial<Record<ProgramLayer['type'], Feature>> = {
  camera: 'cameras',
  screen: 'screenShares',
  image: 'images',
  media: 'videos',
  web: 'webOverlays',
  text: 'texts',
  remote: 'guestsOnScreen',
};

/** What the audience sees and hears, by kind of source. */
export type ProgramUsage = {
  /**
   * A feature that is not in use has no key, rather than an empty list.
   */
  ids: Partial<Record<Feature, string[]>>;
  /** The number of sources that use each filter. */
  filters: Record<string, number>;
  overlays: DrawnOverlayKey[];
  drawing: boolean;
};

export const programUsageOf = (composition: Composition): ProgramUsage => {
  const usage: ProgramUsage = { ids: {}, filters: {}, overlays: [], drawing: false };
  const add = (feature: Feature, id: string) => {
    usage.ids[feature] = [...(usage.ids[feature] ?? []), id];
  };
  for (const layer of buildProgramLayers(composition)) {
    const feature = FEATURE_OF[layer.type];
    if (feature) add(feature, layer.id);
    if (layer.type === 'overlay') usage.overlays.push(layer.overlayKey);
    if (layer.type === 'strokes') usage.drawing = true;
    const filters = 'filters' in layer ? (layer.filters ?? []) : [];
    // The set makes a source with two filters of one kind count once for that kind.
    for (const kind of new Set(filters.map((filter) => filter.kind)))
      usage.filters[kind] = (usage.filters[kind] ?? 0) + 1;
  }
  // A missing `enabled` counts as on; only an explicit false leaves the file out.
  for (const { id, kind, enabled } of composition.mediaSources)
    if (kind === 'audio' && enabled !== false) add('audioFiles', id);
  return usage;
};

export const soundUsageOf = ({ channels }: Pick<StudioState, 'channels'>) => {
  const isMasterMuted = isSilent(channels, MASTER_CHANNEL);
  // The main microphone channel counts by its name, whatever its type says.
  const microphones = Object.keys(channels).filter(
    (name) => name === MICROPHONE_CHANNEL || channels[name]?.type === 'microphone',
  );
  const daw = Object.entries(channels).find(
    ([name, { type, connected }]) => type === 'daw-audio' && connected && !isSilent(channels, name),
  )?.[1];
  const program = daw?.dawHint?.hostProcessName;
  // Without the length check, `every` would report an empty list of microphones as muted.
  // `hostApp` stays filled while the master is muted, although `hasDaw` is then false; "host.exe"
  // becomes "host".
  return {
    microphones: microphones.length,
    areMuted: microphones.length > 0 && (isMasterMuted || microphones.every((name) => isSilent(channels, name))),
    hasDaw: daw !== undefined && !isMasterMuted,
    hostApp: typeof program === 'string' ? program.replace(/\.exe$/i, '').slice(0, 60) : '',
  };
};
