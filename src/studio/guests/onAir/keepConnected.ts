import { createAttempt } from '../../runtime';
import { SilentServer } from '../../webrtc';
import { wordsOf } from '../productionCalls';

const CONNECTS_WITHIN_MS = 25_000;
/** Whoever is on air stands still meanwhile, also when the network has long been back. */
const LONGEST_PAUSE_MS = 5000;
/** A browser makes only so many connections. Two minutes of failures are no stumbling network. */
const FREQUENT_TRIES = 25;
const RARE_PAUSE_MS = 30_000;

export type Attempt = {
  /** Aborted when the connection is over, for whatever reason: all that belongs to it ends with it. */
  signal: AbortSignal;
  lost: (reason: string) => void;
};

/** 2 and 4 seconds, then every 5, and in the end every 30. */
export const pauseAfterMs = (failures: number): number =>
  failures > FREQUENT_TRIES ? RARE_PAUSE_MS : Math.min(LONGEST_PAUSE_MS, 1000 * 2 ** failures);

type Given = {
  ended: AbortSignal;
  /** Resolves when the connection stands. */
  connect: (attempt: Attempt) => Promise<void>;
  /** Where the usual pauses do not do. */
  pauseMsAfter?: (failures: number) => number;
  onLost?: (reason: string) => void;
  onFailure: (problem: string, pauseMs: number, failures: number, failure: unknown) => void;
};

/** One connection that is made again whenever it is lost. However long its server takes, it holds up no other one. */
export const keepConnected = async ({ ended, connect, onLost, onFailure, ...given }: Given): Promise<void> => {
  const { pauseMsAfter = pauseAfterMs } = given;
  const whole = createAttempt(ended);
  let failures = 0;
  // A connection that begins changes the list, by which its caller would start it again before having noted it.
  await Promise.resolve();
  while (!ended.aborted) {
    const { signal, during, end, hasEnded } = createAttempt(ended);
    const limit = setTimeout(end, CONNECTS_WITHIN_MS, new SilentServer('The media server does not answer.'));
    try {
      await during(connect({ signal, lost: (reason) => end(new Error(reason)) }));
      clearTimeout(limit);
      failures = 0;
      await hasEnded;
      if (!ended.aborted) onLost?.(wordsOf(signal.reason, 'lost'));
    } catch (failure) {
      clearTimeout(limit);
      end(failure);
      if (ended.aborted) return;
      failures += 1;
      const pauseMs = pauseMsAfter(failures);
      onFailure(wordsOf(failure, 'unknown'), pauseMs, failures, failure);
      await Promise.race([new Promise((resolve) => setTimeout(resolve, pauseMs)), whole.hasEnded]);
    }
  }
};
