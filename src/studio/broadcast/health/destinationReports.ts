import { patch } from '../../../store';
import {
  type DestinationStatus,
  extractDestinationRef,
  findReferenced,
  issueTypeToStatus,
  withoutStreamKeys,
} from '../../destinations';
import { askWhoReceives, type Receivers } from '../activeVero';
import type { Attempt } from '../attempts';
import type { StudioAccess } from '../studioAccess';
import { pause } from '../waiting';
import { createSlowNotices } from './slowNotices';
import { createTrials } from './trials';

const ASK_EVERY_MS = 1000;
const ASK_LATER_MS = 5000;
/** How many times Studio asks about a destination that does not report back. Connecting takes a few seconds. */
const PATIENCE = 12;
/**
 * How many times Studio asks a media server that does not name all of its destinations. Not every one does, and some have
 * ids of their own for RTMP servers.
 */
const PATIENCE_WITHOUT_NAMES = 3;
/** Not every service gives a reason. */
const NOT_RECEIVED = 'The stream does not arrive.';

export const fieldOf = (payload: unknown, name: string): string => String(Object(payload)[name] ?? '');

type Given = {
  access: StudioAccess;
  attempt: Attempt;
  onStatus: (ids: string[], status: DestinationStatus) => void;
};

/** Follows what the service reports of one broadcast's destinations, both unasked and when asked. */
export const createDestinationReports = ({ access, attempt, onStatus }: Given) => {
  const { store, addLog } = access;
  const { signal } = attempt;
  const tellSlow = createSlowNotices({ access, signal });
  const trials = createTrials({ store, signal, onReturn: (id) => setStatus([id], 'VERO') });
  let heard = 0;
  /** Counts the questions since the last call of `ask`. */
  let asked = 0;
  let asking: Promise<void> | undefined;
  /** The destinations that the service has named in this broadcast. Only these can be missed in a later answer. */
  const named = new Set<string>();

  const setStatus = (ids: readonly string[], status: DestinationStatus, veroError = '') => {
    const { destinations } = store.getState();
    const meant = destinations.filter(({ id }) => ids.includes(id));
    if (meant.length === 0) return;
    const accepted = meant.filter((one) => trials.accepts(one, status));
    patch(store, {
      destinations: destinations.map((one) => {
        const { veroStatus, veroError: known, ...destination } = one;
        if (!accepted.includes(one)) return one;
        const hasStopped = status === 'Offline' && veroStatus === 'stopping';
        const reason = status === 'Offline' && !hasStopped && (veroError || known || NOT_RECEIVED);
        return {
          ...destination,
          status,
          ...(reason && { veroError: reason }),
          ...(hasStopped && { veroStatus: 'stopped' }),
        };
      }),
    });
    onStatus(
      meant.map(({ id }) => id),
      status,
    );
  };
  /** Leaves out what is known already, or a repeated answer would look like another loss. */
  const settle = (ids: readonly string[], status: DestinationStatus) => {
    const { destinations, veroDestinationIds } = store.getState();
    const isNews = (id: string) =>
      trials.isReturning(id) ||
      destinations.some((one) => one.id === id && (one.status !== status || one.veroStatus === 'starting'));
    setStatus(
      veroDestinationIds.filter((id) => ids.includes(id) && isNews(id)),
      status,
    );
  };

  /** If the service lists as many strangers as it leaves out of ours, these are the same destinations. */
  const areStrangersOurs = ({ listedIds, strangers }: Receivers): boolean =>
    strangers > 0 && store.getState().veroDestinationIds.filter((id) => !listedIds.includes(id)).length <= strangers;
  /**
   * Decides which of ours the receiving strangers are. If there are too few for all that are missing, they are those that
   * are starting, or else those that are tried again. Returns false if it has to wait for a stranger that is still
   * connecting: its server may refuse the show.
   */
  const assumeReceived = ({ listedIds, strangers, connectingStrangers }: Receivers): boolean => {
    const { destinations, veroDestinationIds, reconnectingDestinationIds } = store.getState();
    const unlisted = destinations.filter(({ id }) => veroDestinationIds.includes(id) && !listedIds.includes(id));
    const missing = unlisted.filter(({ status }) => status !== 'VERO');
    const starting = missing.filter(({ veroStatus }) => veroStatus === 'starting');
    const triedAgain = missing.filter(({ id }) => reconnectingDestinationIds.includes(id));
    const arrived = strangers - connectingStrangers - (unlisted.length - missing.length);
    const fitting = [missing, starting.length > 0 ? starting : triedAgain].find(({ length }) => length <= arrived);
    if (!fitting && connectingStrangers > 0 && asked < PATIENCE) return false;
    settle(
      (fitting ?? starting).map(({ id }) => id),
      'VERO',
    );
    return true;
  };
  const withStatus = (ids: readonly string[], status: DestinationStatus) =>
    store
      .getState()
      .destinations.filter((one) => ids.includes(one.id) && one.status === status)
      .map(({ id }) => id);

  /**
   * A destination that has received this session counts as lost if the service no longer lists it. One that has not may
   * need a minute to accept the program, and some services list it only then.
   */
  const askUntilSettled = async () => {
    let unsettled: string[] | undefined;
    let withoutNames = 0;
    while (!attempt.signal.aborted) {
      const heardBefore = heard;
      const answer = await askWhoReceives(access);
      if (attempt.signal.aborted) return;
      asked += 1;
      // Ignore the answer if a newer report has arrived in the meantime.
      const isCurrent = heard === heardBefore;
      if (isCurrent && answer?.hasData) {
        const { veroIds, failedIds, listedIds } = answer;
        for (const id of listedIds) named.add(id);
        settle(veroIds, 'VERO');
        settle(failedIds, 'Offline');
        unsettled = store.getState().veroDestinationIds.filter((id) => ![...veroIds, ...failedIds].includes(id));
      }
      if (isCurrent && answer && (answer.strangers || (!answer.hasData && !unsettled))) {
        withoutNames += 1;
        const isDecided = withoutNames >= PATIENCE_WITHOUT_NAMES && assumeReceived(answer);
        if (isDecided && !unsettled) return;
      }
      if (unsettled && asked >= PATIENCE) {
        const missed = withStatus(unsettled, 'VERO').filter((id) => named.has(id));
        if (!answer || !areStrangersOurs(answer)) settle(missed, 'Offline');
        unsettled = withStatus(unsettled, 'Ready');
      }
      if (unsettled?.length === 0) return;
      await pause(asked < PATIENCE ? ASK_EVERY_MS : ASK_LATER_MS);
    }
  };

  return {
    isReturning: trials.isReturning,
    hear: (payload: unknown) => {
      heard += 1;
      const type = fieldOf(payload, 'type').toLowerCase();
      const reference = extractDestinationRef(payload);
      const { destinationName, name, platform, id, externalId } = reference;
      const shownName = destinationName || name || platform || id || externalId || 'a destination';
      const message = withoutStreamKeys(fieldOf(payload, 'message'), store.getState().destinations);
      addLog(`[stream] destination issue (${type || 'unknown'}) for ${shownName}${message && `: ${message}`}`);
      const status = issueTypeToStatus(type);
      const { destinations, veroDestinationIds } = store.getState();
      const meant = findReferenced(destinations, reference);
      const inShow = meant.filter((one) => veroDestinationIds.includes(one.id) || one.veroStatus === 'starting');
      const fitting = inShow.length > 0 ? inShow : meant;
      const ids = fitting.map((one) => one.id);
      if (type === 'destination_slow') tellSlow(shownName, ids);
      // If several of the operator's own servers fit, nobody knows which is meant. A healthy one must not
      // count as failed.
      const isClear = fitting.length === 1 || fitting.some((one) => one.type !== 'rtmp');
      if (status && isClear) setStatus(ids, status, message);
    },
    /** For changes that the socket has missed: the service does not report them again. */
    ask: (): Promise<void> => {
      asked = 0;
      asking ??= askUntilSettled().finally(() => {
        asking = undefined;
      });
      return asking;
    },
  };
};
export type DestinationReports = ReturnType<typeof createDestinationReports>;
