import { fieldsOf, isRecord } from '../../../../bridge/reading';
import type { DropEdge, PanelRestoreAnchor } from './layoutTree';
import { type PanelId, readPanelId } from './panels';
import type { LayoutStorage } from './workspaceLayoutStore';

const PLACEMENTS_KEY = 'varnelo.workspace.placements.v1';
const EDGES: readonly DropEdge[] = ['left', 'right', 'top', 'bottom', 'center'];

export type Placements = Partial<Record<PanelId, PanelRestoreAnchor>>;

const readPlacement = (value: unknown): PanelRestoreAnchor | undefined => {
  const { nodeId, edge, beforePanelId, weight } = fieldsOf(value);
  const known = EDGES.find((name) => name === edge);
  if (typeof nodeId !== 'string' || !known) return undefined;
  const before = readPanelId(beforePanelId);
  return {
    nodeId,
    edge: known,
    ...(before && { beforePanelId: before }),
    ...(typeof weight === 'number' && { weight }),
  };
};

/** The place of each hidden panel before it was hidden. */
export const readPlacements = (storage: LayoutStorage): Placements => {
  const placements: Placements = {};
  try {
    const stored: unknown = JSON.parse(storage.getItem(PLACEMENTS_KEY) ?? 'null');
    for (const [key, value] of Object.entries(isRecord(stored) ? stored : {})) {
      const panel = readPanelId(key);
      const placement = readPlacement(value);
      if (panel && placement) placements[panel] = placement;
    }
  } catch {
    // Hidden panels then return to their usual place.
  }
  return placements;
};

export const savePlacements = (storage: LayoutStorage, placements: Placements): void => {
  try {
    storage.setItem(PLACEMENTS_KEY, JSON.stringify(placements));
  } catch {
    // Hidden panels then return to their usual place.
  }
};
