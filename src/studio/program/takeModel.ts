import { createStore } from '../../store';
import { allLayers, type Composition, mapLayerLists } from '../composition';

export type TransitionKind = 'cut' | 'fade';

/** `number` rises with every TAKE; an edit on one screen keeps it. */
type TakeTransition = { number: number; kind: TransitionKind; startedAtMs: number; durationMs: number };

export type OnAir = {
  /** The composition that Vero shows, or is fading to. */
  composition: Composition;
  /** The scene that it was taken from. */
  sceneId: string;
  /** Replaced by a TAKE, but perhaps still in the picture, oldest first. Their sources must keep running. */
  outgoing: readonly Composition[];
  transition: TakeTransition;
};

export type Taken = Pick<OnAir, 'composition' | 'sceneId'>;

export const clampFadeMs = (ms: number): number => {
  const rounded = Math.round(ms);
  return Number.isFinite(rounded) && rounded > 0 ? Math.min(30_000, Math.max(100, rounded)) : 400;
};

const without =
  (layerId: string) =>
  (composition: Composition): Composition => {
    if (!allLayers(composition).some(({ id }) => id === layerId)) return composition;
    const lists = mapLayerLists(composition, (layers) => layers.filter(({ id }) => id !== layerId));
    const layerOrder = composition.layerOrder.filter((id) => id !== layerId);
    return { ...composition, ...lists, layerOrder };
  };

/** Keeps what is on air. Only the compositor knows how far a fade has come; the model learns when it is over. */
export const createProgramTakeModel = (initial: Taken) => {
  const onAir = createStore<OnAir>({
    ...initial,
    outgoing: [],
    transition: { number: 0, kind: 'cut', startedAtMs: 0, durationMs: 0 },
  });

  const change = (edit: (composition: Composition) => Composition): void =>
    onAir.update((before) => {
      const composition = edit(before.composition);
      const outgoing = before.outgoing.map(edit);
      const isSame =
        composition === before.composition && outgoing.every((one, index) => one === before.outgoing[index]);
      return isSame ? before : { ...before, composition, outgoing };
    });

  return {
    onAir,
    /**
     * Changes what is on Vero without a TAKE, and what is still fading out. On one screen the edit is the program, so
     * there the caller must change the edit, too.
     */
    change,
    take: (taken: Taken, kind: TransitionKind, durationMs: number, nowMs: number): void =>
      onAir.update(({ composition, outgoing, transition }) => ({
        ...taken,
        outgoing: [...outgoing, composition],
        transition: {
          number: transition.number + 1,
          kind,
          startedAtMs: nowMs,
          durationMs: kind === 'cut' ? 0 : Math.max(0, durationMs),
        },
      })),
    /** Changes the program without a TAKE: on one screen, the edit is the program. */
    follow: (taken: Taken): void => onAir.update((before) => ({ ...before, ...taken })),
    /** Removes a layer that has ended by itself. */
    takeOffAir: (layerId: string): void => change(without(layerId)),
    /**
     * Call this when only this TAKE's composition is left in the picture. If a newer TAKE has begun, nothing happens.
     */
    settle: (number: number): void =>
      onAir.update((before) =>
        before.transition.number === number && before.outgoing.length > 0 ? { ...before, outgoing: [] } : before,
      ),
  };
};
