import type { Layered } from '../composition';
import { buildProgramLayers, type ProgramLayer, samePlacement } from './programLayers';

/** The bottom layer that two scenes share, if it is at the same place in both. */
export const continuousBackground = (outgoing: Layered, incoming: Layered): ProgramLayer | undefined => {
  const id = incoming.continuousBackgroundSourceId || outgoing.continuousBackgroundSourceId;
  const backgroundOf = (scene: Layered) => buildProgramLayers(scene).find((layer) => layer.id === id);
  const before = backgroundOf(outgoing);
  const after = backgroundOf(incoming);
  return before && after && samePlacement(before, after) ? after : undefined;
};
