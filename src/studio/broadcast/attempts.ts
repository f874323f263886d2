import { messageOf } from '../../../bridge/reading';
import { patch } from '../../store';
import { createAttempt, type RunningAttempt } from '../runtime';
import type { GoVeroAction } from './goVeroMachine';
import type { ProgramPublisher } from './publisher/programPublisher';
import { type StudioAccess, signedBy } from './studioAccess';
import { initialVeroState, NO_DESTINATIONS } from './veroFields';
import { within } from './waiting';

/** The next start waits no longer than this for the goodbye, in case the server is down. */
const GOODBYE_WITHIN_MS = 2000;

/** One start, and the broadcast that it leads to. */
export type Attempt = Pick<RunningAttempt, 'signal' | 'during'> & {
  generation: number;
  streamId: string;
  publisher?: ProgramPublisher;
};

/**
 * Holds the one running attempt. Machine, state and publisher end in a single step, so nothing can see them disagree.
 * Only telling the server takes time, and that does not affect a newer attempt.
 */
export const createAttempts = (access: StudioAccess) => {
  const { store, machine, host, addLog } = access;
  let running: { attempt: Attempt; end: RunningAttempt['end'] } | undefined;
  let goodbye: Promise<unknown> = Promise.resolve();
  /** The last session that has failed. If the operator then ends its show, the service must learn of that, too. */
  let failedStreamId = '';

  /** The answer does not matter: a service that misses this call notices that no picture arrives. */
  const abandon = (streamId: string, hasFailed = false) => {
    host.endOwnedStream?.({ ...signedBy(access), streamId, hasFailed }).catch(() => {});
  };
  const streamStop = () =>
    host.stop?.().catch((failure) => addLog(`[stream] local cleanup reported an error. ${messageOf(failure)}`));

  return {
    current: () => running?.attempt,
    begin: (generation: number): Attempt => {
      const { signal, during, end } = createAttempt();
      const attempt = { generation, signal, during, streamId: '' };
      running = { attempt, end };
      return attempt;
    },
    /** Waits until the last broadcast has told the server of its end, and frees what the host still holds of it. */
    clearTheWay: async (attempt: Attempt) => {
      await attempt.during(goodbye);
      await attempt.during(streamStop());
    },
    end: (action: GoVeroAction, { isEndedAtService = false } = {}) => {
      const ended = running;
      running = undefined;
      ended?.end(new Error(('reason' in action && action.reason) || 'stopped'));
      if (ended) {
        const { publisher } = ended.attempt;
        if (publisher) goodbye = within(GOODBYE_WITHIN_MS, publisher.stop());
        streamStop();
      }
      const hasFailed = action.type === 'FAILED';
      const streamId = ended?.attempt.streamId || (hasFailed ? '' : failedStreamId);
      if (streamId && !isEndedAtService) abandon(streamId, hasFailed);
      if (streamId) failedStreamId = hasFailed ? streamId : '';
      machine.dispatch(action);
      patch(store, { ...initialVeroState(store.getState()), ...(action.type === 'STOPPED' && NO_DESTINATIONS) });
    },
    abandon,
  };
};
export type Attempts = ReturnType<typeof createAttempts>;
