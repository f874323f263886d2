import type { Layered } from '../composition';
import { buildProgramLayers, type ProgramLayer, samePlacement } from './programLayers';

/** The bottom layer that two scenes share, if it is at the same place in both. */
export const continuousBackground = (outgoing: Layered, incoming: Layered): ProgramLayer | undefined => {
  const id = incoming.continuousBackgroundSourceId || outgoing.continuousBackgroundSourceId;
  const [before, after] = [outgoing, incoming].map((scene) =>
    buildProgramLayers(scene).find((layer) => layer.id === id),
  );
  return before && after && samePlacement(before, after) ? after : undefined;
};
