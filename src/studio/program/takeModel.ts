import { createStore } from '../../store';
import type { Composition } from '../composition';
import { LAYER_LISTS } from '../scenes';

export type TransitionKind = 'cut' | 'fade';

/** `number` rises with every TAKE; an edit on one screen keeps it. */
type TakeTransition = { number: number; kind: TransitionKind; startedAtMs: number; durationMs: number };

export type OnAir = {
  /** What Vero shows, or is fading to. */
  composition: Composition;
  /** The scene that it was taken from. */
  sceneId: string;
  /** What a TAKE has left and the picture may still hold, oldest first. Its sources must go on running. */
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
    const isOther = ({ id }: { id: string }) => id !== layerId;
    const lists = LAYER_LISTS.map((list) => [list, (composition[list] as { id: string }[]).filter(isOther)]);
    const layerOrder = composition.layerOrder.filter((id) => id !== layerId);
    return { ...composition, ...Object.fromEntries(lists), layerOrder };
  };

const holds = (composition: Composition, layerId: string): boolean =>
  LAYER_LISTS.some((list) => composition[list].some(({ id }) => id === layerId));

/** What is on air. How far a fade has come is the compositor's knowledge; this only learns when it is over. */
export const createProgramTakeModel = (initial: Taken) => {
  const onAir = createStore<OnAir>({
    ...initial,
    outgoing: [],
    transition: { number: 0, kind: 'cut', startedAtMs: 0, durationMs: 0 },
  });

  return {
    onAir,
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
    /** Without a TAKE: on one screen the edit is the program. */
    follow: (taken: Taken): void => onAir.update((before) => ({ ...before, ...taken })),
    /**
     * Without a TAKE, for a layer that has ended by itself: also what still fades out gives it up. On one screen the edit
     * is the program, so there it must leave the edit, too.
     */
    takeOffAir: (layerId: string): void =>
      onAir.update((before) => {
        const { composition, outgoing } = before;
        if (![composition, ...outgoing].some((one) => holds(one, layerId))) return before;
        const drop = without(layerId);
        return { ...before, composition: drop(composition), outgoing: outgoing.map(drop) };
      }),
    /** The picture holds nothing but this TAKE's composition. An older TAKE's end says nothing about a newer one. */
    settle: (number: number): void =>
      onAir.update((before) =>
        before.transition.number === number && before.outgoing.length > 0 ? { ...before, outgoing: [] } : before,
      ),
  };
};
