/*
 * Describes the built-in workspace layouts as trees, in which splits divide the space and stacks
 * hold panels. Small helpers build the trees, and each tree is normalized once, when the module
 * loads, and kept in a map by its id. Callers get copies from that map, so their changes do not
 * reach the shared originals. The ids in the list also form the type of the valid layout ids.
 */
import {
  cloneWorkspaceLayout,
  type DockNode,
  normalizeWorkspaceLayout,
  type SplitNode,
  type WorkspaceLayout,
} from './layoutModel';
import type { PanelId } from './panels';

/**
 * The first panel is the active one, and the parameter type demands at least one. A stack that
 * opens on a later panel has to be written out, as "community-live" is.
 */
const stack = (id: string, ...panels: [PanelId, ...PanelId[]]): DockNode => ({
  type: 'stack',
  id,
  panels,
  activePanel: panels[0],
});
/**
 * Takes the axis first, which gives `columns` and `rows`. Each weight is written beside its child,
 * so the two arrays have the same length and order.
 */
const split =
  (axis: SplitNode['axis']) =>
  (id: string, ...parts: [weight: number, child: DockNode][]): DockNode => ({
    type: 'split',
    id,
    axis,
    weights: parts.map(([weight]) => weight),
    children: parts.map(([, child]) => child),
  });
const columns = split('horizontal');
const rows = split('vertical');

/**
 * Preview and Vero side by side at equal weight. The layout's name goes into each id, such as
 * "balanced-stage", so the nodes of different layouts do not share ids.
 */
const monitors = (layout: string): DockNode =>
  columns(
    `${layout}-stage`,
    [0.5, stack(`${layout}-preview`, 'preview')],
    [0.5, stack(`${layout}-program`, 'program')],
  );

/**
 * Weights count within their own split and need no common scale: the columns of "balanced" are
 * 260, 840 and 340, together 1440, while the rows inside them add up to 1. The order here is also
 * the order of the catalog and of the full list. `as const` keeps each id as a literal, on which
 * `BuiltInLayoutId` depends.
 */
const LAYOUTS = [
  {
    id: 'balanced',
    name: 'Balanced',
    detail: 'Sources, stage and destinations',
    tree: columns(
      'balanced-root',
      [
        260,
        rows('balanced-left', [0.58, stack('balanced-sources', 'sources')], [0.42, stack('balanced-scenes', 'scenes')]),
      ],
      [840, rows('balanced-center', [0.72, monitors('balanced')], [0.28, stack('balanced-audio', 'audio')])],
      [
        340,
        rows(
          'balanced-right',
          [0.33, stack('balanced-destinations', 'destinations')],
          [0.15, stack('balanced-live-controls', 'vero-controls')],
          [0.25, stack('balanced-health', 'stream-health')],
          [0.27, stack('balanced-chat', 'chat')],
        ),
      ],
    ),
  },
  {
    id: 'directing',
    name: 'Directing',
    detail: 'Large Preview / Vero',
    tree: columns(
      'directing-root',
      [
        220,
        rows(
          'directing-left',
          [0.62, stack('directing-sources', 'sources')],
          [0.38, stack('directing-scenes', 'scenes')],
        ),
      ],
      [880, monitors('directing')],
      [
        300,
        rows(
          'directing-right',
          [0.24, stack('directing-audio', 'audio')],
          [0.26, stack('directing-live-controls', 'vero-controls')],
          [0.2, stack('directing-health', 'stream-health')],
          [0.3, stack('directing-destinations', 'destinations')],
        ),
      ],
    ),
  },
  {
    id: 'audio-focus',
    name: 'Audio focus',
    detail: 'Mixer and output meters',
    tree: columns(
      'audio-focus-root',
      [0.28, stack('audio-focus-mixer', 'audio')],
      [0.47, monitors('audio-focus')],
      [
        0.25,
        rows(
          'audio-focus-right',
          [0.36, stack('audio-focus-destinations', 'destinations')],
          [0.36, stack('audio-focus-health', 'stream-health')],
          [0.28, stack('audio-focus-live-controls', 'vero-controls')],
        ),
      ],
    ),
  },
  {
    id: 'community',
    name: 'Community',
    detail: 'Large chat and audience stats',
    tree: columns(
      'community-root',
      [
        0.18,
        rows(
          'community-left',
          [0.58, stack('community-sources', 'sources')],
          [0.42, stack('community-scenes', 'scenes')],
        ),
      ],
      [0.52, monitors('community')],
      [
        0.3,
        rows(
          'community-right',
          [0.56, stack('community-chat', 'chat')],
          [0.24, stack('community-audience', 'audience')],
          [
            0.2,
            {
              type: 'stack',
              id: 'community-live',
              panels: ['destinations', 'vero-controls'],
              activePanel: 'vero-controls',
            },
          ],
        ),
      ],
    ),
  },
] as const;

/**
 * Follows the list, so a new layout extends the type by itself.
 */
export type BuiltInLayoutId = (typeof LAYOUTS)[number]['id'];

/**
 * The keys are typed as plain strings, so that `isBuiltInLayoutId` can look up a value that is not
 * yet known to be an id.
 */
const builtIns = new Map<string, WorkspaceLayout>(
  LAYOUTS.map(({ id, name, tree }) => [
    id,
    normalizeWorkspaceLayout({ schemaVersion: 1, id, name, origin: 'built-in', tree }),
  ]),
);

/** The built-in layouts with their descriptions. */
export const builtInLayoutCatalog = LAYOUTS.map(({ id, name, detail }) => ({ id, name, detail }));

/**
 * The cast only satisfies the compiler: for null or a number, `has` returns false.
 */
export const isBuiltInLayoutId = (value: unknown): value is BuiltInLayoutId => builtIns.has(value as string);

/** Returns a copy, so that callers can change it. */
export const builtInWorkspaceLayout = (id: BuiltInLayoutId): WorkspaceLayout => {
  const layout = builtIns.get(id);
  // The type rules this out for checked callers; an id forced through a cast ends here instead of
  // passing undefined to the clone.
  if (!layout) throw new Error(`There is no built-in layout "${id}".`);
  return cloneWorkspaceLayout(layout);
};

/**
 * Makes new copies on each call, so two results never share a layout object from the map.
 */
export const allBuiltInWorkspaceLayouts = (): WorkspaceLayout[] => LAYOUTS.map(({ id }) => builtInWorkspaceLayout(id));
