import { messageOf } from '../../../bridge/reading';
import { patch } from '../../store';
import { createAttempt, type RunningAttempt } from '../runtime';
import type { GoVeroAction } from './goVeroMachine';
import type { ProgramPublisher } from './publisher/programPublisher';
import { type StudioAccess, signedBy } from './studioAccess';
import { initialVeroState, NOWHERE } from './veroFields';
import { within } from './waiting';

/** A server that is down would otherwise hold up the start that replaces it. */
const GOODBYE_WITHIN_MS = 2000;

/** One start, and the broadcast that comes of it. */
export type Attempt = Pick<RunningAttempt, 'signal' | 'during'> & {
  generation: number;
  streamId: string;
  publisher?: ProgramPublisher;
};

/**
 * Holds the one attempt that runs. Its end happens in one step, so that nothing can come between the machine, the state
 * and the publisher; only telling the server takes time, and that touches nothing of a newer attempt.
 */
export const createAttempts = (access: StudioAccess) => {
  const { store, machine, host, addLog } = access;
  let running: { attempt: Attempt; end: RunningAttempt['end'] } | undefined;
  let goodbye: Promise<unknown> = Promise.resolve();

  /** Nobody waits for it: a service that does not hear of the end notices the silence. */
  const abandon = (streamId: string) => {
    host.endOwnedStream?.({ ...signedBy(access), streamId }).catch(() => {});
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
    /** The last broadcast has said goodbye, and the host holds nothing of it, nor of a page before this one. */
    clearTheWay: async (attempt: Attempt) => {
      await attempt.during(goodbye);
      await attempt.during(streamStop());
    },
    end: (action: GoVeroAction, { isEndedAtService = false } = {}) => {
      const ended = running;
      running = undefined;
      ended?.end(new Error(('reason' in action && action.reason) || 'stopped'));
      if (ended) {
        const { publisher, streamId } = ended.attempt;
        if (publisher) goodbye = within(GOODBYE_WITHIN_MS, publisher.stop());
        if (streamId && !isEndedAtService) abandon(streamId);
        streamStop();
      }
      machine.dispatch(action);
      patch(store, { ...initialVeroState(store.getState()), ...(action.type === 'STOPPED' && NOWHERE) });
    },
    abandon,
  };
};
export type Attempts = ReturnType<typeof createAttempts>;
