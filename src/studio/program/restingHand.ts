import { type Readable, watch } from '../../store';

/** An interaction without a pointer, such as a dialog's preview, reports no end. It counts as over after this time. */
const UNHELD_WAITS_MS = 500;

type Given = { previews: { store: Readable<unknown>; isInteracting: () => boolean }; page: EventTarget };

/** Holds back automatic changes of the picture while the operator is moving a layer. */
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
    /** Acts at once, or as soon as the operator lets go. Replaces an action that is still waiting. */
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
