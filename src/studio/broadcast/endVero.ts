import { messageOf } from '../../../bridge/reading';
import { patch } from '../../store';
import { openNotices } from '../runtime';
import { isSilence } from '../webrtc';
import type { Attempt, Attempts } from './attempts';
import type { BroadcastFailure } from './recovery/failures';
import { type StudioAccess, signedBy } from './studioAccess';
import { USER_STOPPED } from './veroFields';
import { within } from './waiting';

/** The service may take much longer to answer. After this, the operator can go off air without it. */
const PATIENCE_MS = 10_000;
/** An end that nobody answers is wanted for this long. The service may still carry it out. */
const WANTED_FOR_MS = 2 * 60_000;
const UNCONFIRMED = 'Broadcast Still Vero';
const STILL_ENDING = 'VarNelo is still ending your broadcast. Until that is done, viewers may see you.';
const STOP_SENDING = 'Stop sending to go off air at once. The server ends the broadcast shortly after.';

type Given = {
  access: StudioAccess;
  attempts: Attempts;
  /** The broadcast stays on air. */
  onRefused: () => void;
  onEnded: () => void;
  onLost: (failure: BroadcastFailure) => void;
};

/** One request to end a broadcast. */
type End = { attempt: Attempt; isWantedUntil: number };
type Failure = { reason: string; isRefused: boolean };

const ENDED_AFTER_ALL: BroadcastFailure = {
  kind: 'server-finished',
  stage: 'media-server',
  message: 'The service carried out an end that the operator had taken back.',
};

/** Ends a broadcast. The service is asked first, so if it refuses, the broadcast keeps running. */
export const createEndVero = ({ access, attempts, onRefused, onEnded, onLost }: Given) => {
  const { store, machine, host, notices, addLog } = access;
  /** The newest request, until the service refuses it or the operator takes it back. */
  let wanted: End | undefined;

  const isOfferShown = () => openNotices(store.getState()).some(({ title }) => title === UNCONFIRMED);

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
    if (!attempt) return false;
    const isAwaited = wanted?.attempt === attempt && performance.now() < wanted.isWantedUntil;
    return isAwaited || machine.getSnapshot().state === 'stopping' || isOfferShown();
  };

  /** Gives the reason if the broadcast was not ended. */
  const askService = async (attempt: Attempt): Promise<Failure | undefined> => {
    try {
      const answer = await host.endOwnedStream?.({ ...signedBy(access), streamId: attempt.streamId });
      if (!answer?.ok) {
        const reason = answer?.message || 'The broadcast could not be ended. Please try again.';
        return { reason, isRefused: !isSilence(answer?.status) };
      }
      if (attempt.signal.aborted) return undefined;
      // Not only this request counts: an older one may fail while a newer one is pending.
      if (isEndWanted()) {
        finish({ isEndedAtService: true });
        onEnded();
      } else onLost(ENDED_AFTER_ALL);
      return undefined;
    } catch (failure) {
      return { reason: messageOf(failure, 'Unable to end the broadcast.'), isRefused: false };
    }
  };

  /** Offers the way off air that needs no service. */
  const offerToStop = (text: string) =>
    notices.showNoticeModal({
      title: UNCONFIRMED,
      text: `${text}\n\n${STOP_SENDING}`,
      acceptText: 'Stop sending now',
      action: { kind: 'stop-sending' },
    });
  const tellFailure = (end: End, { reason, isRefused }: Failure) => {
    addLog(`[stream] end request failed; broadcast remains live. ${reason}`);
    // A newer request is pending, or the operator stays on air.
    if (wanted !== end) return;
    if (isRefused) wanted = undefined;
    const state = isRefused
      ? 'VarNelo did not end the broadcast, so viewers still see you.'
      : 'VarNelo did not confirm the end, so viewers may still see you.';
    offerToStop(`${state}\n\n${reason}`);
  };

  return {
    endOnAir: async (attempt: Attempt) => {
      if (machine.getSnapshot().state === 'stopping') return;
      machine.dispatch({ type: 'STOP_REQUESTED' });
      const end: End = { attempt, isWantedUntil: performance.now() + WANTED_FOR_MS };
      wanted = end;
      const asked = askService(attempt);
      const failure = await within(PATIENCE_MS, asked);
      if (attempt.signal.aborted) return;
      machine.dispatch({ type: 'STOP_FAILED', reason: failure?.reason ?? STILL_ENDING });
      onRefused();
      if (failure) return tellFailure(end, failure);
      offerToStop(STILL_ENDING);
      addLog('[stream] the service has not answered the end request yet; broadcast remains live.');
      void asked.then((late) => late && !attempt.signal.aborted && tellFailure(end, late));
    },
    /** The operator stays on air after all. */
    takeBack: () => {
      wanted = undefined;
      notices.closeNoticeModal(UNCONFIRMED);
    },
    finish,
    isEndWanted,
  };
};
