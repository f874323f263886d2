import { patch, watch } from '../../../store';
import { type DestinationRecord, type DestinationStatus, withoutWaiting } from '../../destinations';
import type { StudioAccess } from '../studioAccess';
import { createDestinationChanges } from './destinationChanges';
import { createDestinationReconnectScheduler, MAX_RECONNECTS } from './destinationReconnects';
import { createDestinationSync } from './destinationSync';
import { addressOf } from './trials';

/** Until the service hears of a removal, it keeps sending to that destination. */
const TELL_AGAIN_MS = 5000;

export type DestinationWatchGiven = {
  access: StudioAccess;
  signal: AbortSignal;
  askWhoReceives: () => void;
  /** See `trials.ts`. */
  isReturning: (id: string) => boolean;
  /** The operator has pressed END VERO, and the service has not confirmed it yet. */
  isEndWanted: () => boolean;
};

/** Follows the destinations of one broadcast: applies the operator's changes, and reconnects lost destinations. */
export const createDestinationWatch = ({ access, signal, askWhoReceives, ...given }: DestinationWatchGiven) => {
  const { isReturning, isEndWanted } = given;
  const { store, addLog } = access;
  const scheduler = createDestinationReconnectScheduler();
  const sync = createDestinationSync({ access, signal });
  const ownIds = () => store.getState().veroDestinationIds;
  const own = () => store.getState().destinations.filter(({ id }) => ownIds().includes(id));
  const offlineIds = () =>
    own()
      .filter(({ status }) => status === 'Offline')
      .map(({ id }) => id);

  const showReconnecting = () => {
    const reconnectingDestinationIds = ownIds().filter((id) => scheduler.isTrying(id) || isReturning(id));
    if (reconnectingDestinationIds.join() !== store.getState().reconnectingDestinationIds.join())
      patch(store, { reconnectingDestinationIds });
  };
  const rememberReceived = () => {
    const { destinations, receivedDestinationIds: known } = store.getState();
    const fresh = destinations.filter(({ id, status }) => status === 'VERO' && !known.includes(id));
    if (fresh.length > 0) patch(store, { receivedDestinationIds: [...known, ...fresh.map(({ id }) => id)] });
  };
  const report = (ids: readonly string[], status: DestinationStatus) => {
    const arrived = ids.filter((id) => status === 'VERO' && sync.expected.delete(id) && !ownIds().includes(id));
    if (arrived.length > 0) patch(store, { veroDestinationIds: [...ownIds(), ...arrived] });
    for (const id of ids.filter((one) => ownIds().includes(one))) {
      if (status === 'Offline') scheduler.markDown(id, performance.now());
      else scheduler.markUp(id);
    }
    showReconnecting();
  };
  const reconnect = async ({ id, attempt }: { id: string; attempt: number }) => {
    const { name, platform } = own().find((one) => one.id === id) ?? {};
    addLog(`[destination] isolated reconnect attempt ${attempt}/${MAX_RECONNECTS} for destination ${id}`);
    const isAccepted = await sync.change(() => (ownIds().includes(id) ? { added: [id] } : undefined));
    addLog(
      `[destination] isolated reconnect attempt for "${name || platform || id}" (healthy destinations untouched): ${isAccepted ? 'accepted' : 'rejected'}`,
    );
    if (signal.aborted) return;
    scheduler.settleFailure(id, performance.now());
    showReconnecting();
    if (isAccepted) askWhoReceives();
  };

  /** Lost destinations that the operator has removed. The service must hear of it, or they could come back on air. */
  const untold = new Set<string>();
  let tellAt = 0;
  const tellOfWithdrawn = async (now: number) => {
    if (untold.size === 0 || now < tellAt) return;
    tellAt = now + TELL_AGAIN_MS;
    let removed: string[] = [];
    const isTold = await sync.change(() => {
      // Keep a destination that the operator has added again in the meantime.
      for (const id of untold) if (ownIds().includes(id) || sync.expected.has(id)) untold.delete(id);
      removed = [...untold];
      return removed.length > 0 ? { removed } : undefined;
    });
    if (isTold) for (const id of removed) untold.delete(id);
  };
  const withdraw = () => {
    const kept = own().filter(({ veroStatus }) => veroStatus !== 'stopped');
    const { destinations, veroDestinationUpdating } = store.getState();
    const isSelected = (id: string) => destinations.some((one) => one.id === id && one.enabled);
    const withdrawn = [
      ...ownIds().filter((id) => !kept.some((one) => one.id === id)),
      ...[...sync.expected].filter((id) => !veroDestinationUpdating && !isSelected(id)),
    ];
    if (withdrawn.length === 0) return;
    for (const id of withdrawn) {
      scheduler.markUp(id);
      sync.expected.delete(id);
      untold.add(id);
      addLog(`[destination] id=${id} was taken out of the broadcast while it was lost`);
    }
    patch(store, { veroDestinationIds: ownIds().filter((id) => !withdrawn.includes(id)) });
    if (ownIds().length === 0 && !veroDestinationUpdating)
      access.notices.showNoticeModal({
        title: 'Nobody receives this broadcast',
        text: 'You have removed its last destination. Select another one and press "Apply live changes", or end the broadcast.',
      });
    showReconnecting();
    tellOfWithdrawn(performance.now());
  };

  /** After the operator has corrected a server or key, count its attempts from the start. */
  const tryCorrected = (before: readonly DestinationRecord[]) => {
    for (const one of own()) {
      const known = before.find(({ id }) => id === one.id);
      if (one.status !== 'Offline' || !known || addressOf(known) === addressOf(one)) continue;
      scheduler.markUp(one.id);
      scheduler.markDown(one.id, performance.now());
    }
    showReconnecting();
  };

  const stopWatching = watch(
    store,
    ({ destinations }) => destinations,
    (_now, before) => {
      rememberReceived();
      withdraw();
      tryCorrected(before);
    },
  );
  signal.addEventListener('abort', stopWatching);

  const applyChanges = createDestinationChanges({ access, signal, sync, askWhoReceives });
  /** What the operator had selected before the start, and what can be used only now, joins without a press. */
  const joinArrived = () => {
    const { destinations, veroDestinationUpdating } = store.getState();
    if (veroDestinationUpdating) return;
    const arrived = destinations.filter((one) => one.enabled && one.isWaiting && !ownIds().includes(one.id));
    if (arrived.length === 0) return;
    patch(store, { destinations: destinations.map((one) => (arrived.includes(one) ? withoutWaiting(one) : one)) });
    applyChanges(arrived.map(({ id }) => id));
  };

  report(offlineIds(), 'Offline');
  withdraw();
  return {
    report,
    applyChanges,
    /**
     * Whether a new session could help. It could not if the operator has removed the last destination, or is adding
     * one.
     */
    areAllOffline: () =>
      ownIds().length > 0 &&
      offlineIds().length === ownIds().length &&
      !store.getState().destinations.some(({ veroStatus }) => veroStatus === 'starting'),
    /** Somebody receives the show, perhaps only for a moment. */
    isOneReturning: () => ownIds().some(isReturning),
    pollDestinationReconnects: (now: number) => {
      tellOfWithdrawn(now);
      // The service ends one destination after the other, and none of them may come back on air.
      if (isEndWanted()) return;
      joinArrived();
      for (const due of scheduler.poll(now)) reconnect(due);
    },
  };
};
