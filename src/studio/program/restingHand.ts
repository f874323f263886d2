import { type Readable, watch } from '../../store';

/** An interaction without a pointer, as a dialog's preview, has no end that could be waited for. */
const UNHELD_WAITS_MS = 500;

type Given = { previews: { store: Readable<unknown>; isInteracting: () => boolean }; page: EventTarget };

/** For what changes the picture by itself, and must not do so while the operator's hand is on a layer. */
export const createRestingHand = ({ previews, page }: Given) => {
  let due: (() => void) | undefined;
  let isPointerDown = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const cancel = () => {
    clearTimeout(timer);
    due = undefined;
  };
  const act = () => {
    const action = due;
    cancel();
    action?.();
  };
  const actUnlessHeld = () => {
    if (isPointerDown) timer = setTimeout(actUnlessHeld, UNHELD_WAITS_MS);
    else act();
  };
  const consider = () => {
    if (!due) return;
    if (!previews.isInteracting()) return act();
    clearTimeout(timer);
    timer = setTimeout(actUnlessHeld, UNHELD_WAITS_MS);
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
  const stopWatching = watch(previews.store, previews.isInteracting, () => queueMicrotask(consider));

  return {
    /** At once, or as soon as the hand lets go. Takes the place of what was still waiting. */
    whenResting: (action: () => void) => {
      due = action;
      consider();
    },
    cancel,
    dispose: () => {
      stopWatching();
      listening.abort();
      cancel();
    },
  };
};
