/*
 * Reads the stored places of hidden panels and checks them field by field. A damaged entry is left
 * out on its own, and the others survive.
 */
import { fieldsOf } from '../../../../bridge/reading';
import { keptValue } from '../../runtime';
import type { DropEdge, PanelRestoreAnchor } from './layoutTree';
import { type PanelId, readPanelId } from './panels';

const EDGES: readonly DropEdge[] = ['left', 'right', 'top', 'bottom', 'center'];

type Placements = Partial<Record<PanelId, PanelRestoreAnchor>>;

const readPlacement = (value: unknown): PanelRestoreAnchor | undefined => {
  const { nodeId, edge, beforePanelId, weight, splitId } = fieldsOf(value);
  const known = EDGES.find((name) => name === edge);
  // Without a node and a known edge there is no place to return to. The remaining fields only
  // refine it and are left out if unreadable.
  if (typeof nodeId !== 'string' || !known) return undefined;
  const before = readPanelId(beforePanelId);
  return {
    nodeId,
    edge: known,
    ...(before && { beforePanelId: before }),
    ...(typeof weight === 'number' && { weight }),
    ...(typeof splitId === 'string' && { splitId }),
  };
};

/** The place of each hidden panel before it was hidden. A panel without one returns to its usual place. */
export const keptPlacements = keptValue('varnelo.workspace.placements.v1', (stored): Placements => {
  const placements: Placements = {};
  for (const [key, value] of Object.entries(fieldsOf(stored))) {
    const panel = readPanelId(key);
    const placement = readPlacement(value);
    // The key has passed through readPanelId, so a place stored under "live-controls" is found
    // under "vero-controls".
    if (panel && placement) placements[panel] = placement;
  }
  return placements;
});
