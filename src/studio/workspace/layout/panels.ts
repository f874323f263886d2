/** All panels, in the order in which they are listed. */
export const PANEL_IDS = [
  'sources',
  'scenes',
  'preview',
  'program',
  'audio',
  'output',
  'destinations',
  'vero-controls',
  'stream-health',
  'chat',
  'audience',
  'guest-room',
] as const;
/**
 * Derived from the list, so a new id there does not compile until DESCRIBED has an entry for it.
 */
export type PanelId = (typeof PANEL_IDS)[number];

/** Every layout shows both monitors, so that a picture on air is never out of sight. */
export const requiredPanelIds = ['preview', 'program'] as const satisfies readonly PanelId[];

export type PanelDefinition = {
  id: PanelId;
  title: string;
  hideable: boolean;
  floatable: boolean;
  defaultZone: 'left' | 'center' | 'bottom' | 'right';
  capability: 'always' | 'remote-contribution-invites';
};

/**
 * Title and zone are compulsory. The other fields are needed only where a panel differs from the
 * defaults in definitionOf.
 */
type Described = Pick<PanelDefinition, 'title' | 'defaultZone'> & Partial<PanelDefinition>;

const DESCRIBED: Record<PanelId, Described> = {
  sources: { title: 'Sources', defaultZone: 'left' },
  scenes: { title: 'Scenes', defaultZone: 'left' },
  preview: { title: 'Preview', defaultZone: 'center' },
  program: { title: 'Vero', defaultZone: 'center' },
  audio: { title: 'Audio', defaultZone: 'bottom' },
  output: { title: 'Output', defaultZone: 'bottom' },
  destinations: { title: 'Destinations', defaultZone: 'right' },
  'vero-controls': { title: 'Vero controls', defaultZone: 'right', floatable: false },
  'stream-health': { title: 'Stream health', defaultZone: 'right' },
  chat: { title: 'Chat', defaultZone: 'right' },
  audience: { title: 'Audience', defaultZone: 'right' },
  'guest-room': { title: 'Guest room', defaultZone: 'right', capability: 'remote-contribution-invites' },
};

/**
 * Repeats the ids of requiredPanelIds, so a change to one must be made in the other too.
 */
export const isRequiredPanel = (id: PanelId): boolean => id === 'preview' || id === 'program';

/**
 * The order of the fields matters. A described capability replaces "always", but hideable and
 * floatable come last and follow from the required panels. So "preview" gets false for both, while
 * "vero-controls" can be hidden but not floated.
 */
const definitionOf = (id: PanelId): PanelDefinition => {
  const required = isRequiredPanel(id);
  return Object.freeze({
    id,
    capability: 'always',
    ...DESCRIBED[id],
    hideable: !required,
    floatable: !required && DESCRIBED[id].floatable !== false,
  });
};

/**
 * The definitions are shared by all callers, so both the record and each entry are frozen.
 */
export const workspacePanelRegistry = Object.freeze(
  Object.fromEntries(PANEL_IDS.map((id) => [id, definitionOf(id)])) as Record<PanelId, PanelDefinition>,
);

export const panelDefinition = (id: PanelId): PanelDefinition => workspacePanelRegistry[id];
export const listPanelDefinitions = (): PanelDefinition[] => PANEL_IDS.map(panelDefinition);

export type PanelFlags = { remoteContributionInvites?: boolean };

/**
 * Only an exact true admits a panel that depends on invitations; a flag left out counts as no.
 */
export const isPanelAvailable = ({ capability }: PanelDefinition, flags: PanelFlags): boolean =>
  capability === 'always' || flags.remoteContributionInvites === true;

/** Reads a stored panel id. Earlier layouts wrote "live" instead of "vero". */
export const readPanelId = (value: unknown): PanelId | undefined => {
  // The old id is replaced before the search. Anything that is not in the list, including a value
  // that is no string, gives undefined.
  const id = value === 'live-controls' ? 'vero-controls' : value;
  return PANEL_IDS.find((known) => known === id);
};
