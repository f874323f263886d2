/** The panels that a workspace is made of, in the order in which they are listed. */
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
export type PanelId = (typeof PANEL_IDS)[number];

/** Every workspace shows both monitors: a picture that goes out is never out of sight. */
export const requiredPanelIds = ['preview', 'program'] as const satisfies readonly PanelId[];

export type PanelDefinition = {
  id: PanelId;
  title: string;
  singleton: true;
  required: boolean;
  hideable: boolean;
  floatable: boolean;
  defaultZone: 'left' | 'center' | 'bottom' | 'right';
  minWidth: number;
  minHeight: number;
  capability: 'always' | 'remote-contribution-invites';
  preferredAspectRatio?: number;
};

type Described = Pick<PanelDefinition, 'title' | 'defaultZone' | 'minWidth' | 'minHeight'> & Partial<PanelDefinition>;

const stage = { defaultZone: 'center', minWidth: 520, minHeight: 292, preferredAspectRatio: 16 / 9 } as const;
const DESCRIBED: Record<PanelId, Described> = {
  sources: { title: 'Sources', defaultZone: 'left', minWidth: 220, minHeight: 180 },
  scenes: { title: 'Scenes', defaultZone: 'left', minWidth: 220, minHeight: 160 },
  preview: { title: 'Preview', ...stage },
  program: { title: 'Vero', ...stage },
  audio: { title: 'Audio', defaultZone: 'bottom', minWidth: 320, minHeight: 220 },
  output: { title: 'Output', defaultZone: 'bottom', minWidth: 320, minHeight: 100 },
  destinations: { title: 'Destinations', defaultZone: 'right', minWidth: 280, minHeight: 220 },
  'vero-controls': { title: 'Vero controls', defaultZone: 'right', minWidth: 280, minHeight: 140, floatable: false },
  'stream-health': { title: 'Stream health', defaultZone: 'right', minWidth: 280, minHeight: 180 },
  chat: { title: 'Chat', defaultZone: 'right', minWidth: 300, minHeight: 260 },
  audience: { title: 'Audience', defaultZone: 'right', minWidth: 300, minHeight: 180 },
  'guest-room': {
    title: 'Guest room',
    defaultZone: 'right',
    minWidth: 320,
    minHeight: 240,
    capability: 'remote-contribution-invites',
  },
};

export const isRequiredPanel = (id: PanelId): boolean => id === 'preview' || id === 'program';

const definitionOf = (id: PanelId): PanelDefinition => {
  const required = isRequiredPanel(id);
  return Object.freeze({
    id,
    singleton: true,
    capability: 'always',
    ...DESCRIBED[id],
    required,
    hideable: !required,
    floatable: !required && DESCRIBED[id].floatable !== false,
  });
};

export const workspacePanelRegistry = Object.freeze(
  Object.fromEntries(PANEL_IDS.map((id) => [id, definitionOf(id)])) as Record<PanelId, PanelDefinition>,
);

export const panelDefinition = (id: PanelId): PanelDefinition => workspacePanelRegistry[id];
export const listPanelDefinitions = (): PanelDefinition[] => PANEL_IDS.map(panelDefinition);

export type PanelFlags = { remoteContributionInvites?: boolean };

export const isPanelAvailable = ({ capability }: PanelDefinition, flags: PanelFlags): boolean =>
  capability === 'always' || flags.remoteContributionInvites === true;

/** The panel that a stored id names. Earlier layouts wrote "live" where the Studio now says "vero". */
export const readPanelId = (value: unknown): PanelId | undefined => {
  const id = value === 'live-controls' ? 'vero-controls' : value;
  return PANEL_IDS.find((known) => known === id);
};
