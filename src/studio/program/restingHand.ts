import { type Readable, watch } from '../../store';

/** An interaction without a pointer, such as a dialog's preview, reports no end. It counts as over after this time. */
const UNHELD_WAITS_MS = 500;

/** After the last letter. Then the operator has probably finished the text. */
const TYPING_LASTS_MS = 10_000;

type Given = {
  previews: { store: Readable<unknown>; isInteracting: () => boolean };
  page: EventTarget;
  isEditingText?: () => boolean;
};

/** Holds back automatic changes of the picture while the operator is moving a layer or writing a text. */
export const createRestingHand = ({ previews, page, isEditingText = () => false }: Given) => {
  let typedAt = Number.NEGATIVE_INFINITY;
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
    clearTimeout(timer);
    const typesForMs = isEditingText() ? typedAt + TYPING_LASTS_MS - performance.now() : 0;
    if (previews.isInteracting()) timer = setTimeout(actUnlessHeld, UNHELD_WAITS_MS);
    // Looks often, since the operator may finish the text sooner.
    else if (typesForMs > 0) timer = setTimeout(consider, Math.min(typesForMs, UNHELD_WAITS_MS));
    else act();
  };

  const listening = new AbortController();
  const noteKey = () => {
    typedAt = performance.now();
  };
  page.addEventListener('keydown', noteKey, { capture: true, signal: listening.signal });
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
