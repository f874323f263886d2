import { fieldsOf, isRecord } from '../../../../bridge/reading';

export const STAGE_GROUP_ID = 'stage';
export const BACKSTAGE_GROUP_ID = 'backstage';
const GUESTS_REMEMBERED = 200;
/** No two groups share a color, so this also limits their number. */
export const GUEST_GROUP_COLOURS = ['green', 'amber', 'blue', 'cyan', 'magenta', 'orange', 'pink', 'lime'];
const BUILT_IN = new Map([
  [STAGE_GROUP_ID, { label: 'On stage', color: 'green' }],
  [BACKSTAGE_GROUP_ID, { label: 'Backstage', color: 'amber' }],
]);

export type NestedFlags = Record<string, Record<string, boolean>>;

/** Only what differs from the rules is stored. */
export type GuestGroupState = {
  /** The group of each guest, by their bus. */
  assigned: Record<string, string>;
  /** The group for guests of an invitation, by its id or link. */
  linkDefaults: Record<string, string>;
  custom: Record<string, { label: string; color: string }>;
  labels: Record<string, string>;
  colors: Record<string, string>;
  onAir: Record<string, boolean>;
  /** By group, then by channel. */
  hearsSources: NestedFlags;
  /** By the listening group, then by the speaking one. */
  hearsVoices: NestedFlags;
  /** By channel, then by "master", a guest's bus, or "group:" and a group. */
  exceptions: NestedFlags;
  /** The buses of guests who have been in the picture in this show. They are heard like those on stage. */
  seen: readonly string[];
};

export const groupTarget = (group: string): string => `group:${group}`;

export const normalizeGroupLabel = (label: unknown): string =>
  String(label ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 24);

export const listGuestGroups = ({ custom, labels, colors }: Pick<GuestGroupState, 'custom' | 'labels' | 'colors'>) =>
  [...BUILT_IN, ...Object.entries(custom)].map(([id, given]) => {
    const label = labels[id] || given.label;
    const colorKey = colors[id] ?? given.color;
    const short = (label.split(' ')[0] ?? label).slice(0, 6).toUpperCase();
    return { id, label, short, colorKey, color: `var(--studio-group-${colorKey})`, builtIn: BUILT_IN.has(id) };
  });

export const isKnownGroup = (id: unknown, { custom }: Pick<GuestGroupState, 'custom'>): id is string =>
  typeof id === 'string' && (BUILT_IN.has(id) || Object.hasOwn(custom, id));

export const freeGroupColours = (state: Parameters<typeof listGuestGroups>[0], except?: string): string[] => {
  const others = listGuestGroups(state).filter(({ id }) => id !== except);
  return GUEST_GROUP_COLOURS.filter((colour) => others.every(({ colorKey }) => colorKey !== colour));
};

export const isGroupOnAir = ({ onAir }: GuestGroupState, group: string): boolean =>
  onAir[group] ?? group === STAGE_GROUP_ID;

/** Whether a group hears the voices of another, where no exception says otherwise. */
export const groupHearsVoices = (state: GuestGroupState, listener: string, speaker: string): boolean =>
  state.hearsVoices[listener]?.[speaker] ?? (listener === speaker || isGroupOnAir(state, speaker));
export const groupHearsSource = ({ hearsSources }: GuestGroupState, group: string, channel: string): boolean =>
  hearsSources[group]?.[channel] ?? true;

export const resolveGuestGroup = (state: GuestGroupState, bus: string, linkKeys: readonly (string | undefined)[]) =>
  [state.assigned[bus], ...linkKeys.map((key) => key && state.linkDefaults[key])].find((id) =>
    isKnownGroup(id, state),
  ) ?? BACKSTAGE_GROUP_ID;

/** The entries of a stored map for which `read` returns a value. */
const kept = <Value>(stored: unknown, read: (value: unknown, key: string) => Value | undefined) =>
  Object.fromEntries(
    Object.entries(fieldsOf(stored)).flatMap(([key, value]) => {
      const made = key ? read(value, key) : undefined;
      return made === undefined ? [] : [[key, made] as const];
    }),
  );

const booleanMap = (stored: unknown) => kept(stored, (flag) => (typeof flag === 'boolean' ? flag : undefined));

export const normalizeGuestGroups = (value: unknown): GuestGroupState => {
  const stored = fieldsOf(value);
  const colors = kept(stored.colors, (colour, id) =>
    BUILT_IN.has(id) ? GUEST_GROUP_COLOURS.find((known) => known === colour) : undefined,
  );
  const custom: GuestGroupState['custom'] = {};
  for (const [id, group] of Object.entries(kept(stored.custom, (entry) => (isRecord(entry) ? entry : undefined)))) {
    const label = normalizeGroupLabel(group.label);
    if (Object.keys(custom).length + BUILT_IN.size === GUEST_GROUP_COLOURS.length) break;
    if (!/^g-[a-z0-9]+$/.test(id) || !label) continue;
    const free = freeGroupColours({ custom, colors, labels: {} });
    custom[id] = { label, color: free.find((colour) => colour === group.color) ?? free[0] ?? 'lime' };
  }
  const group = (id: unknown) => (isKnownGroup(id, { custom }) ? id : undefined);
  const byGroup = <Value>(map: unknown, read: (value: unknown) => Value | undefined) =>
    kept(map, (entry, id) => (group(id) ? read(entry) : undefined));
  return {
    // Every guest leaves an entry, so only the latest are kept.
    assigned: Object.fromEntries(Object.entries(kept(stored.assigned, group)).slice(-GUESTS_REMEMBERED)),
    linkDefaults: kept(stored.linkDefaults, group),
    custom,
    labels: byGroup(stored.labels, (label) => normalizeGroupLabel(label) || undefined),
    colors,
    onAir: byGroup(stored.onAir, (flag) => (typeof flag === 'boolean' ? flag : undefined)),
    hearsSources: byGroup(stored.hearsSources, booleanMap),
    hearsVoices: byGroup(stored.hearsVoices, booleanMap),
    exceptions: kept(stored.exceptions, (flags) =>
      Object.keys(booleanMap(flags)).length ? booleanMap(flags) : undefined,
    ),
    seen: Array.isArray(stored.seen) ? stored.seen.filter((bus) => typeof bus === 'string') : [],
  };
};
