import { clamp, type Layered } from '../composition';
import { buildProgramLayers, type ProgramLayer, samePlacement } from './programLayers';

export type TransitionLayers = {
  background?: ProgramLayer;
  /** Layers that hold their place; they show what the incoming scene has there. */
  stable: ProgramLayer[];
  outgoing: { alpha: number; layers: ProgramLayer[] };
  incoming: { alpha: number; layers: ProgramLayer[] };
};

const backgroundOf = (
  outgoing: readonly ProgramLayer[],
  incoming: readonly ProgramLayer[],
  id: string | null | undefined,
): ProgramLayer | undefined => {
  const before = outgoing.find((layer) => layer.id === id);
  const after = incoming.find((layer) => layer.id === id);
  return before && after && samePlacement(before, after) ? after : undefined;
};

const candidateOf = (outgoing: Layered, incoming: Layered, id?: string): string | null | undefined =>
  id || incoming.continuousBackgroundSourceId || outgoing.continuousBackgroundSourceId;

/** The layer at the bottom of both scenes, when it stands in the same place in both. */
export const continuousBackgroundId = (outgoing: Layered, incoming: Layered, id?: string): string | undefined =>
  backgroundOf(buildProgramLayers(outgoing), buildProgramLayers(incoming), candidateOf(outgoing, incoming, id))?.id;

/** What stays, what fades out and what fades in between two scenes. */
export const diffTransitionLayers = (
  outgoing: Layered,
  incoming: Layered,
  progress: number,
  id?: string,
): TransitionLayers => {
  const alpha = clamp(progress, 0, 1);
  const before = buildProgramLayers(outgoing);
  const after = buildProgramLayers(incoming);
  const background = backgroundOf(before, after, candidateOf(outgoing, incoming, id));
  const placed = new Map(before.map((layer) => [layer.id, layer]));
  const stable = after.filter((layer) => {
    const old = placed.get(layer.id);
    return layer !== background && old !== undefined && samePlacement(old, layer);
  });
  const held = new Set([...stable, ...(background ? [background] : [])].map((layer) => layer.id));
  const fading = (layers: ProgramLayer[]) => layers.filter((layer) => !held.has(layer.id));
  return {
    ...(background && { background }),
    stable,
    outgoing: { alpha: 1 - alpha, layers: fading(before) },
    incoming: { alpha, layers: fading(after) },
  };
};
