/*
 * Words the three notices about a destination change and takes them away again. Callers show one
 * through the returned functions; closing happens by itself, driven by the store and the abort
 * signal.
 */
import { watch } from '../../../store';
import { hasVeroDestinationChanges, waitingVeroChanges } from '../../destinations';
import type { StudioAccess } from '../studioAccess';

/**
 * Each title is also the key by which takeAway closes its notice, so showing and closing must
 * share these constants.
 */
const FAILED = 'Destination Update Failed';
const INCOMPLETE = 'Some Destinations Did Not Go Vero';
const UNANSWERED = 'Destination Update Not Confirmed';

const STILL_RUNNING = 'The current live stream is still running with the destinations that were already active.';
const UNAFFECTED =
  'Your existing live destinations are unaffected and are still streaming. These destinations are still selected, so you can press Apply again to retry.';
const NO_ANSWER = 'VarNelo has not confirmed this change yet. Your other destinations are not affected.';

/**
 * Drops false and empty parts, so a sentence whose list is empty leaves no blank paragraph.
 */
const paragraphs = (...parts: (string | false)[]): string => parts.filter(Boolean).join('\n\n');

type Given = { access: Pick<StudioAccess, 'store' | 'notices'>; signal: AbortSignal };

/** Tells the operator what came of a change. The notice closes when no change is waiting, and with the broadcast. */
export const createChangeNotices = ({ access: { store, notices }, signal }: Given) => {
  const takeAway = () => {
    for (const title of [FAILED, INCOMPLETE, UNANSWERED]) notices.closeNoticeModal(title);
  };
  // While a change still waits the notice stays, because its text may ask the operator to press
  // Apply again.
  const stopWatching = watch(
    store,
    (state) => hasVeroDestinationChanges(waitingVeroChanges(state)),
    (isWaiting) => {
      if (!isWaiting) takeAway();
    },
  );
  // Once the broadcast has ended, the store must not reach these notices any more, so the watcher
  // goes as well.
  signal.addEventListener('abort', () => {
    stopWatching();
    takeAway();
  });

  return {
    tellFailed: (message: string) =>
      notices.showNoticeModal({ title: FAILED, text: paragraphs(message, STILL_RUNNING) }),
    // With one failed name and nothing unconfirmed, the text has two paragraphs: the failure and
    // the closing advice.
    tellIncomplete: (failed: string[], unconfirmed: string[]) =>
      notices.showNoticeModal({
        title: INCOMPLETE,
        text: paragraphs(
          failed.length > 0 && `Did not start publishing: ${failed.join(', ')}.`,
          unconfirmed.length > 0 &&
            `Could not be confirmed: ${unconfirmed.join(', ')}. The request was accepted, but no confirmation arrived in time, so ${unconfirmed.length === 1 ? 'it is' : 'they are'} not shown as Vero.`,
          UNAFFECTED,
        ),
      }),
    tellUnanswered: (added: string[], removed: string[]) =>
      notices.showNoticeModal({
        title: UNANSWERED,
        text: paragraphs(
          NO_ANSWER,
          removed.length > 0 && `Will be removed once the server answers: ${removed.join(', ')}.`,
          added.length > 0 && `Press Apply again to add: ${added.join(', ')}.`,
        ),
      }),
  };
};
