import { patch, type Store, watch } from '../../../store';
import type { DestinationRecord, DestinationStatus } from '../../destinations';
import type { StudioState } from '../../runtime';
import { isTakenOut } from '../veroFields';

/** A server that refuses the stream key often takes the show first, and closes the connection some seconds later. */
export const KEPT_AFTER_MS = 10_000;

export const addressOf = ({ rtmpUrl, streamKey }: DestinationRecord): string => `${rtmpUrl} ${streamKey}`;

type Given = {
  store: Store<StudioState>;
  signal: AbortSignal;
  /** A destination that had dropped the show receives it again, and has kept it this time. */
  onReturn: (id: string) => void;
};

/** Finds out which destinations keep the show. Their servers and keys are right, whatever happens later. */
export const createTrials = ({ store, signal, onReturn }: Given) => {
  /** By destination, from the moment at which it receives the show until it is lost. */
  const trials = new Map<string, ReturnType<typeof setTimeout>>();
  /** The addresses of the destinations that have dropped the show during their trial. */
  const dropped = new Map<string, string>();
  const isDoubted = (one: DestinationRecord) => dropped.get(one.id) === addressOf(one);
  const isReturning = (id: string) => dropped.has(id) && trials.has(id);

  const pass = (id: string) => {
    patch(store, { keptDestinationIds: [...new Set([...store.getState().keptDestinationIds, id])] });
    if (dropped.delete(id)) onReturn(id);
  };
  const begin = (id: string) => {
    if (!trials.has(id)) trials.set(id, setTimeout(pass, KEPT_AFTER_MS, id));
  };
  const end = (id: string) => {
    clearTimeout(trials.get(id));
    trials.delete(id);
  };

  const stopWatching = watch(
    store,
    ({ destinations }) => destinations,
    (destinations) => {
      for (const one of destinations) {
        const isReceiving = one.status === 'VERO';
        if (isReceiving || isTakenOut(one)) dropped.delete(one.id);
        if (isReceiving && !isTakenOut(one)) begin(one.id);
        else if (!isDoubted(one)) end(one.id);
      }
    },
  );
  signal.addEventListener('abort', () => {
    stopWatching();
    for (const id of trials.keys()) end(id);
  });

  return {
    /** It receives the show again, but counts as offline until it has kept it. */
    isReturning,
    /** Says whether a report of the service counts. One that has dropped the show is back only after its trial. */
    accepts: (one: DestinationRecord, status: DestinationStatus): boolean => {
      if (status === 'VERO' && isDoubted(one)) {
        begin(one.id);
        return false;
      }
      if (status === 'Offline') {
        const isKept = store.getState().keptDestinationIds.includes(one.id);
        if (trials.has(one.id) && !isKept) dropped.set(one.id, addressOf(one));
        end(one.id);
      }
      return true;
    },
  };
};
