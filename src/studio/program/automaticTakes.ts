import { type Store, watch, watchFields } from '../../store';
import { COMPOSITION_FIELDS } from '../composition';
import { isContributing, type StudioState } from '../runtime';
import type { CanvasPreviews } from '../scenes';
import type { TransitionKind } from './takeModel';

/** An interaction without a pointer, as a dialog's preview, has no end that could be waited for. */
const UNHELD_WAITS_MS = 500;

/** With which transition Preview goes to Vero by itself, if it does. A contribution has no Preview of its own. */
const automaticTransition = (state: StudioState): TransitionKind | undefined => {
  if (state.studioScreenMode !== 'studio') return undefined;
  if (state.veroSync) return state.veroSyncTransition;
  return isContributing(state) ? 'cut' : undefined;
};

type Given = {
  store: Store<StudioState>;
  previews: Pick<CanvasPreviews, 'store' | 'isInteracting'>;
  page: EventTarget;
  take: (kind: TransitionKind) => void;
};

/** Vero Mode: every edit is taken, but none while the operator's hand is still on a layer. */
export const startAutomaticTakes = ({ store, previews, page, take }: Given): (() => void) => {
  let isDue = false;
  let isPointerDown = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const takeIfDue = () => {
    clearTimeout(timer);
    const kind = isDue ? automaticTransition(store.getState()) : undefined;
    isDue = false;
    if (kind) take(kind);
  };
  const takeUnlessHeld = () => {
    if (isPointerDown) timer = setTimeout(takeUnlessHeld, UNHELD_WAITS_MS);
    else takeIfDue();
  };
  const consider = () => {
    if (!isDue) return;
    if (!previews.isInteracting()) return takeIfDue();
    clearTimeout(timer);
    timer = setTimeout(takeUnlessHeld, UNHELD_WAITS_MS);
  };
  // One operation may update the state several times; it is taken once, and whole.
  const markDue = () => {
    isDue = automaticTransition(store.getState()) !== undefined;
    queueMicrotask(consider);
  };

  const listening = new AbortController();
  for (const type of ['pointerdown', 'pointerup', 'pointercancel'])
    page.addEventListener(
      type,
      () => {
        isPointerDown = type === 'pointerdown';
      },
      { capture: true, signal: listening.signal },
    );
  const stops = [
    watchFields(store, [...COMPOSITION_FIELDS, 'quality'], markDue),
    watch(store, automaticTransition, markDue),
    watch(previews.store, previews.isInteracting, () => queueMicrotask(consider)),
  ];

  return () => {
    for (const stop of stops) stop();
    listening.abort();
    clearTimeout(timer);
    isDue = false;
  };
};
