import { type Store, watch, watchFields } from '../../store';
import { COMPOSITION_FIELDS } from '../composition';
import { isInAnothersShow, type StudioState } from '../runtime';
import type { CanvasPreviews } from '../scenes';
import { createRestingHand } from './restingHand';
import type { TransitionKind } from './takeModel';

/** The transition with which Preview goes to Vero by itself, if it does. A contribution has no Preview of its own. */
const automaticTransition = (state: StudioState): TransitionKind | undefined => {
  if (state.studioScreenMode !== 'studio') return undefined;
  if (state.veroSync) return state.veroSyncTransition;
  return isInAnothersShow(state) ? 'cut' : undefined;
};

type Given = {
  store: Store<StudioState>;
  previews: Pick<CanvasPreviews, 'store' | 'isInteracting'>;
  page: EventTarget;
  take: (kind: TransitionKind) => void;
};

/** Vero Mode: takes every edit, as soon as the operator lets go of the layer. */
export const startAutomaticTakes = ({ store, previews, page, take }: Given): (() => void) => {
  const hand = createRestingHand({ previews, page });
  let isDue = false;

  const takeIfDue = () => {
    const kind = isDue ? automaticTransition(store.getState()) : undefined;
    isDue = false;
    if (kind) take(kind);
  };
  // One operation may update the state several times. Take it once, when it is complete.
  const markDue = () => {
    isDue = automaticTransition(store.getState()) !== undefined;
    queueMicrotask(() => isDue && hand.whenResting(takeIfDue));
  };

  const stops = [
    watchFields(store, [...COMPOSITION_FIELDS, 'quality'], markDue),
    watch(store, automaticTransition, markDue),
  ];
  return () => {
    for (const stop of stops) stop();
    hand.dispose();
    isDue = false;
  };
};
