import type { Store } from '../../store';
import type { StudioState } from '../runtime';
import { listenersOf, playTones } from '../sound';

const BETWEEN_CHIMES_MS = 4000;
const CHIME = [
  { hertz: 880, afterSec: 0 },
  { hertz: 1174.66, afterSec: 0.14 },
];

/** Rings for the operator, on the output with this id. Fails if it is not there. */
export type Ring = (outputId: string) => Promise<void>;

const ringOnOutput: Ring = (outputId) => {
  console.info(`[guests] arrival sound on ${outputId || 'default'}`);
  return playTones({ tones: CHIME, volume: 0.09, outputId: outputId === 'default' ? '' : outputId });
};

/** Rings when somebody wants something, but at most once every few seconds. */
export const createChime = (store: Store<StudioState>, ring: Ring = ringOnOutput) => {
  let rangAt = Number.NEGATIVE_INFINITY;
  return () => {
    if (performance.now() - rangAt < BETWEEN_CHIMES_MS) return;
    rangAt = performance.now();
    ring(store.getState().selectedSpeakerId)
      // On another output, a microphone might pick it up, so only while nobody listens.
      .catch(() => (listenersOf(store.getState()) === 'none' ? ring('default') : undefined))
      .catch(() => {});
  };
};
