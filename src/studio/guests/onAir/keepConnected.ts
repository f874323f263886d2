import { type Readable, watch } from '../../../store';
import { createAttempt, type StudioState } from '../../runtime';
import { SilentServer } from '../../webrtc';
import { wordsOf } from '../productionCalls';

const CONNECTS_WITHIN_MS = 25_000;
/** A guest on air stands still during the pause, even if the network is back already. */
const LONGEST_PAUSE_MS = 5000;
/** After about two minutes of failures, try less often: a browser limits the number of connections. */
const FREQUENT_TRIES = 25;
const RARE_PAUSE_MS = 30_000;

export type Attempt = {
  /** Aborted when the connection ends for any reason. Everything that belongs to it ends with this signal. */
  signal: AbortSignal;
  lost: (reason: string) => void;
};

/** 2 and 4 seconds, then 5 seconds, and finally 30 seconds. */
export const pauseAfterMs = (failures: number): number =>
  failures > FREQUENT_TRIES ? RARE_PAUSE_MS : Math.min(LONGEST_PAUSE_MS, 1000 * 2 ** failures);

const isOnline = ({ networkHealth }: StudioState): boolean => networkHealth.online;

/**
 * What stays the same in an address for as long as its connection is kept. The rest of the query may be a signature that
 * changes with each answer.
 */
export const withStreamAlone = (address: string): string => {
  const url = URL.parse(address);
  const stream = url?.searchParams.get('stream');
  return url && stream ? `${url.origin}${url.pathname}?stream=${stream}` : address;
};

type Given = {
  ended: AbortSignal;
  /** Resolves when the connection is established. */
  connect: (attempt: Attempt) => Promise<void>;
  /** With it, a pause ends as soon as the network is back. */
  store?: Readable<StudioState>;
  /** Replaces the usual pauses. */
  pauseMsAfter?: (failures: number) => number;
  onLost?: (reason: string) => void;
  onFailure: (problem: string, pauseMs: number, failures: number, failure: unknown) => void;
};

/** Keeps one connection: connects again whenever it is lost. It never delays another connection. */
export const keepConnected = async ({ ended, connect, onLost, onFailure, ...given }: Given): Promise<void> => {
  const { store, pauseMsAfter = pauseAfterMs } = given;
  let failures = 0;
  // `connect` changes the list of guests, which makes the caller look at it again. Let the caller note this connection
  // first, or it would start a second one.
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
      const pause = createAttempt(ended);
      const stopWatching = store && watch(store, isOnline, (isBack) => isBack && pause.end());
      await Promise.race([new Promise((resolve) => setTimeout(resolve, pauseMs)), pause.hasEnded]);
      stopWatching?.();
      if (pause.signal.aborted) failures = 0;
    }
  }
};
