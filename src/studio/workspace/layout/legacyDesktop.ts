/** Converts layouts of an earlier version, which listed visible panels and the places of detached ones. */

import { type Fields, fieldsOf, isRecord } from '../../../../bridge/reading';
import { finiteOr } from '../../composition';
import { builtInWorkspaceLayout } from './builtInLayouts';
import {
  cloneWorkspaceLayout,
  type DockNode,
  type FloatingRect,
  normalizeFloatingRect,
  normalizeWorkspaceLayout,
  type WorkspaceLayout,
} from './layoutModel';
import { type PanelId, panelDefinition, requiredPanelIds } from './panels';
import { wholeOr } from './reading';

/**
 * Several old names can lead to one panel, so a converted list may contain duplicates.
 */
const PANELS: Record<string, PanelId> = {
  sources: 'sources',
  cameras: 'sources',
  scenes: 'scenes',
  preview: 'preview',
  program: 'program',
  mixer: 'audio',
  audioEffects: 'audio',
  audio: 'audio',
  output: 'output',
  platforms: 'destinations',
  destinations: 'destinations',
  veroControls: 'vero-controls',
  liveControls: 'vero-controls',
  'live-controls': 'vero-controls',
  streamHealth: 'stream-health',
  'stream-health': 'stream-health',
  chat: 'chat',
  audience: 'audience',
  audienceStats: 'audience',
  guestRoom: 'guest-room',
  guests: 'guest-room',
  'guest-room': 'guest-room',
};
/**
 * Checks own keys only, since a plain lookup of a key such as "toString" would find an inherited
 * function.
 */
const panelOf = (key: string): PanelId | undefined => (Object.hasOwn(PANELS, key) ? PANELS[key] : undefined);

type Viewport = { width: number; height: number };

/**
 * The layout may sit in `payload` or directly in the record. Both forms are read the same way from
 * here on.
 */
const payloadOf = (value: unknown): Fields => {
  const container = fieldsOf(value);
  return isRecord(container.payload) ? container.payload : container;
};

/**
 * One recognizable field is enough, but an empty record does not count.
 */
export const isLegacyLayoutPayload = (value: unknown): boolean => {
  const { viewState, panelLayouts, studioScreenMode, chatPanelHeight } = payloadOf(value);
  return (
    isRecord(viewState) ||
    isRecord(panelLayouts) ||
    studioScreenMode === 'single' ||
    studioScreenMode === 'studio' ||
    typeof chatPanelHeight === 'number'
  );
};

/** The default size of a detached panel, in pixels. */
const USUAL_SIZES: Record<PanelId, readonly [width: number, height: number]> = {
  sources: [220, 180],
  scenes: [220, 160],
  preview: [520, 292],
  program: [520, 292],
  audio: [320, 220],
  output: [320, 100],
  destinations: [280, 220],
  'vero-controls': [280, 140],
  'stream-health': [280, 180],
  chat: [300, 260],
  audience: [300, 180],
  'guest-room': [320, 240],
};

/** The old values may be fractions of the window or pixels. */
export const legacyFloatingRect = (
  entry: Fields,
  viewport: Viewport,
  panelId: PanelId,
  chatHeight?: number,
): FloatingRect => {
  const [usualWidth, usualHeight] = USUAL_SIZES[panelId];
  // The height of the chat only stands in where the entry has none of its own, and is at least
  // 120: a stored 90 becomes 120.
  const shownHeight = panelId === 'chat' && chatHeight !== undefined ? Math.max(120, chatHeight) : usualHeight;
  const width = finiteOr(entry.width, usualWidth);
  const height = finiteOr(entry.height, shownHeight);
  // The values are fractions only if none exceeds 1. A missing width or height is filled with a
  // size in pixels, which makes the whole entry count as pixels. A missing x or y counts as 0 and
  // does not affect the choice.
  const areFractions = [width, height, finiteOr(entry.x, 0), finiteOr(entry.y, 0)].every((length) => length <= 1);
  if (areFractions)
    return normalizeFloatingRect({ x: finiteOr(entry.x, 0.1), y: finiteOr(entry.y, 0.1), width, height });
  // A missing place becomes a tenth of the window, the same 0.1 as for fractions.
  return normalizeFloatingRect({
    x: finiteOr(entry.x, viewport.width / 10) / viewport.width,
    y: finiteOr(entry.y, viewport.height / 10) / viewport.height,
    width: width / viewport.width,
    height: height / viewport.height,
  });
};

const stack = (id: string, panels: PanelId[]): DockNode => ({
  type: 'stack',
  id: `legacy-${id}`,
  panels,
  activePanel: panels[0] ?? 'preview',
});
/**
 * Expects at least one part. A single part is returned as it is, without its weight, so that no
 * split has only one child.
 */
const split = (id: string, axis: 'horizontal' | 'vertical', parts: [weight: number, node: DockNode][]): DockNode => {
  const [only] = parts;
  if (only && parts.length === 1) return only[1];
  return {
    type: 'split',
    id: `legacy-${id}`,
    axis,
    weights: parts.map(([weight]) => weight),
    children: parts.map(([, node]) => node),
  };
};

/**
 * Builds up to three columns with the stage in the middle. Preview and Program are placed even if
 * the old layout had hidden them.
 */
export const buildLegacyLayoutTree = (
  visible: readonly PanelId[],
  detached: readonly PanelId[],
  hasTwoScreens: boolean,
): DockNode => {
  // Detached panels float and must not be docked as well. Required panels are left out because the
  // stage is built separately.
  const placed = visible.filter((id) => !detached.includes(id) && !requiredPanelIds.some((monitor) => monitor === id));
  // Each panel gets a stack of its own, in the order of `visible`.
  const stacksIn = (...zones: string[]) =>
    placed.filter((id) => zones.includes(panelDefinition(id).defaultZone)).map((id) => stack(id, [id]));
  // The stacks of a side column share its height equally: three get a third each.
  const column = (id: string, stacks: DockNode[]): DockNode =>
    split(
      id,
      'vertical',
      stacks.map((node) => [1 / stacks.length, node]),
    );
  const stage = hasTwoScreens
    ? split('director-stage', 'horizontal', [
        [0.5, stack('preview', ['preview'])],
        [0.5, stack('program', ['program'])],
      ])
    : stack('stage', ['preview', 'program']);

  const left = stacksIn('left');
  const below = stacksIn('center', 'bottom');
  const right = stacksIn('right');
  // The panels below share 0.3 of the height, so two of them get 0.15 each. With none, `split`
  // returns the stage alone.
  const center = split('center', 'vertical', [
    [0.7, stage],
    ...below.map((node): [number, DockNode] => [0.3 / below.length, node]),
  ]);
  // These are proportions and need not add up to 1: with both sides they do, with only the left
  // one they make 0.75.
  const columns: [number, DockNode][] = [[left.length + right.length > 0 ? 0.55 : 1, center]];
  if (left.length > 0) columns.unshift([0.2, column('left', left)]);
  if (right.length > 0) columns.push([0.25, column('right', right)]);
  return split('root', 'horizontal', columns);
};

/**
 * `id` and `name` take precedence over those in the record. The time is passed in, so the same
 * input gives the same result.
 */
type Options = { id?: string; name?: string; now: number; viewport: Viewport };

/** Converts an old layout. Other fields of the record are ignored. */
export const migrateLegacyWorkspace = (value: unknown, { id, name, now, viewport }: Options): WorkspaceLayout => {
  // The id, name and creation time are read from the outer record, even where the layout itself
  // sits in `payload`.
  const container = fieldsOf(value);
  const { viewState, panelLayouts, studioScreenMode, chatPanelHeight } = payloadOf(value);
  const hasTwoScreens = studioScreenMode === 'studio';
  const textOr = (given: unknown, otherwise: string) => (typeof given === 'string' && given ? given : otherwise);
  // Finishes both kinds of result, the built-in layout and the converted one. An empty id or name
  // in the record counts as missing, and a negative creation time becomes 0.
  const marked = (layout: WorkspaceLayout, idOtherwise: string, nameOtherwise: string): WorkspaceLayout => {
    const createdAt = Math.max(0, wholeOr(container.createdAt, now));
    return normalizeWorkspaceLayout({
      ...layout,
      id: id ?? textOr(container.id, idOtherwise),
      name: name ?? textOr(container.name, nameOtherwise),
      origin: 'legacy',
      createdAt,
      updatedAt: now,
    });
  };

  // A panel counts as shown unless it is explicitly hidden or minimized, so an empty state record
  // shows it.
  const visible = Object.entries(fieldsOf(viewState)).flatMap(([key, state]) => {
    const panel = panelOf(key);
    return panel && isRecord(state) && state.visible !== false && state.minimized !== true ? [panel] : [];
  });
  const floating: WorkspaceLayout['floating'] = {};
  for (const [key, entry] of Object.entries(fieldsOf(panelLayouts))) {
    const panel = panelOf(key);
    if (!panel || !isRecord(entry)) continue;
    // Without a `viewState` the listed places are the only sign of which panels were in use.
    if (!isRecord(viewState)) visible.push(panel);
    // Monitors stay docked even if they were detached. If two old names mean the same panel, the
    // later entry wins.
    if (entry.detached === true && panel !== 'preview' && panel !== 'program')
      floating[panel] = legacyFloatingRect(entry, viewport, panel, finiteOr(chatPanelHeight, undefined));
  }
  // Nothing usable was found, so a built-in layout takes over. A `viewState` that hides everything
  // does not end up here: it gives a dock with just the monitors.
  if (!isRecord(viewState) && visible.length === 0) {
    const nearest = cloneWorkspaceLayout(
      builtInWorkspaceLayout(isRecord(value) && hasTwoScreens ? 'directing' : 'balanced'),
    );
    return marked(nearest, `legacy-${nearest.id}`, isRecord(value) ? nearest.name : 'Migrated workspace');
  }
  // Duplicates have to go, because `cameras` and `sources` together would make two stacks with the
  // id legacy-sources. The keys of `floating` keep those panels out of the tree.
  const tree = buildLegacyLayoutTree([...new Set(visible)], Object.keys(floating) as PanelId[], hasTwoScreens);
  const layout = { schemaVersion: 1, tree, floating } as WorkspaceLayout;
  return marked(layout, `legacy-workspace-${now}`, 'Migrated workspace');
};

/**
 * Tries the wanted id first, then -2, -3 and so on until one is free.
 */
const freeId = (wanted: string, taken: ReadonlySet<string>): string => {
  let id = wanted;
  for (let number = 2; taken.has(id); number += 1) id = `${wanted}-${number}`;
  return id;
};

/** Converts a list of old layouts and gives each a unique id. */
export const migrateLegacyWorkspaceList = (
  value: unknown,
  options: Pick<Options, 'now' | 'viewport'>,
  known: Iterable<string> = [],
): WorkspaceLayout[] => {
  // A copy, so the ids added below do not reach the caller's collection.
  const taken = new Set(known);
  return (Array.isArray(value) ? value : []).map((entry, index) => {
    const given = fieldsOf(entry);
    // A blank id becomes 'legacy-workspace', while a missing one is numbered below. The cut comes
    // before the suffix, so two long ids with the same beginning still end up different.
    const own = typeof given.id === 'string' ? given.id.trim().slice(0, 86) || 'legacy-workspace' : undefined;
    const id = freeId(own ?? `legacy-workspace-${index + 1}`, taken);
    // Has to happen before the next entry, or two equal ids in one list would both be accepted.
    taken.add(id);
    const name = typeof given.name === 'string' && given.name ? given.name : `Migrated workspace ${index + 1}`;
    return migrateLegacyWorkspace(entry, { ...options, id, name });
  });
};
