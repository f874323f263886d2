import { messageOf } from '../../../bridge/reading';
import { patch, watch } from '../../store';
import { openNotices } from '../runtime';
import type { Attempt, Attempts } from './attempts';
import type { BroadcastFailure } from './recovery/failures';
import { type StudioAccess, signedBy } from './studioAccess';
import { USER_STOPPED } from './veroFields';
import { within } from './waiting';

/** The service may take much longer to answer. After this, the operator can go off air without it. */
const PATIENCE_MS = 10_000;
const UNCONFIRMED = 'Broadcast Still Vero';
const NO_ANSWER = 'The VarNelo server has not answered yet.';
const STOP_SENDING = 'Stop sending to go off air at once. The server ends the broadcast shortly after.';

type Given = {
  access: StudioAccess;
  attempts: Attempts;
  /** The broadcast stays on air. */
  onRefused: () => void;
  onEnded: () => void;
  onLost: (failure: BroadcastFailure) => void;
};

const ENDED_AFTER_ALL: BroadcastFailure = {
  kind: 'server-finished',
  stage: 'media-server',
  message: 'The service carried out an end that the operator had taken back.',
};

/** Ends a broadcast. The service is asked first, so if it refuses, the broadcast keeps running. */
export const createEndVero = ({ access, attempts, onRefused, onEnded, onLost }: Given) => {
  const { store, machine, host, notices, addLog } = access;
  /** The broadcast that the operator wants to end, while the service has not answered. */
  let unanswered: Attempt | undefined;

  const isOfferShown = () => openNotices(store.getState()).some(({ title }) => title === UNCONFIRMED);
  watch(store, isOfferShown, (isShown) => {
    // By closing the notice, the operator decides to stay on air.
    if (!isShown) unanswered = undefined;
  });

  const finish = (how: { isEndedAtService: boolean }) => {
    const streamId = attempts.current()?.streamId;
    notices.closeNoticeModal(UNCONFIRMED);
    patch(store, { veroEndReason: USER_STOPPED });
    attempts.end({ type: 'STOPPED' }, how);
    addLog(
      how.isEndedAtService
        ? `[stream] media server accepted the broadcast end request for ${streamId}; local publisher and encoder stopped.`
        : '[stream] stopped sending on this computer; the service has not confirmed the end.',
    );
  };

  /**
   * The service may have ended the broadcast although its answer was lost. So if the connection breaks before the
   * operator has decided to stay on air, the broadcast has ended as they wanted, and must not be restarted.
   */
  const isEndWanted = (): boolean => {
    const attempt = attempts.current();
    return (
      attempt !== undefined && (unanswered === attempt || machine.getSnapshot().state === 'stopping' || isOfferShown())
    );
  };

  /** Gives the reason if the broadcast was not ended. */
  const askService = async (attempt: Attempt): Promise<string | undefined> => {
    unanswered = attempt;
    try {
      const answer = await host.endOwnedStream?.({ ...signedBy(access), streamId: attempt.streamId });
      if (!answer?.ok) return answer?.message || 'The broadcast could not be ended. Please try again.';
      if (attempt.signal.aborted) return undefined;
      // Not only this request counts: an older one may fail while a newer one is pending.
      if (isEndWanted()) {
        finish({ isEndedAtService: true });
        onEnded();
      } else onLost(ENDED_AFTER_ALL);
      return undefined;
    } catch (failure) {
      return messageOf(failure, 'Unable to end the broadcast.');
    } finally {
      if (unanswered === attempt) unanswered = undefined;
    }
  };

  return {
    endOnAir: async (attempt: Attempt) => {
      if (machine.getSnapshot().state === 'stopping') return;
      machine.dispatch({ type: 'STOP_REQUESTED' });
      const reason = (await within(PATIENCE_MS, askService(attempt))) ?? NO_ANSWER;
      if (attempt.signal.aborted) return;
      machine.dispatch({ type: 'STOP_FAILED', reason });
      onRefused();
      notices.showNoticeModal({
        title: UNCONFIRMED,
        text: `VarNelo did not confirm the end, so viewers may still see you.\n\n${reason}\n\n${STOP_SENDING}`,
        acceptText: 'Stop sending now',
        action: { kind: 'stop-sending' },
      });
      addLog(`[stream] end request failed; broadcast remains live. ${reason}`);
    },
    finish,
    isEndWanted,
  };
};
