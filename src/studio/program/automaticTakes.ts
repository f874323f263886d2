import { type Store, watch, watchFields } from '../../store';
import { COMPOSITION_FIELDS } from '../composition';
import { isInAnothersShow, type StudioState } from '../runtime';
import type { CanvasPreviews } from '../scenes';
import { createRestingHand } from './restingHand';
import type { TransitionKind } from './takeModel';

/** With which transition Preview goes to Vero by itself, if it does. A contribution has no Preview of its own. */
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

/** Vero Mode: every edit is taken, but none while the operator's hand is still on a layer. */
export const startAutomaticTakes = ({ store, previews, page, take }: Given): (() => void) => {
  const hand = createRestingHand({ previews, page });
  let isDue = false;

  const takeIfDue = () => {
    const kind = isDue ? automaticTransition(store.getState()) : undefined;
    isDue = false;
    if (kind) take(kind);
  };
  // One operation may update the state several times; it is taken once, and whole.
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
