import { createStore } from '../../store';
import type { Composition } from '../composition';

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
    /** The picture holds nothing but this TAKE's composition. An older TAKE's end says nothing about a newer one. */
    settle: (number: number): void =>
      onAir.update((before) =>
        before.transition.number === number && before.outgoing.length > 0 ? { ...before, outgoing: [] } : before,
      ),
  };
};
