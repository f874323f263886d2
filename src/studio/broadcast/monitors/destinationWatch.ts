/*
 * Notes which of a broadcast's own destinations are lost and has each one reconnected alone.
 * Status reports feed a scheduler, and polling takes the due attempts from it. There is no timer
 * here, so the caller must poll, with a time from the same clock as performance.now(). After
 * reports and settled attempts, the ids still being tried are written to the store.
 */
import { patch } from '../../../store';
import type { DestinationStatus } from '../../destinations';
import type { StudioAccess } from '../studioAccess';
import { createDestinationReconnectScheduler, MAX_RECONNECTS } from './reconnectScheduler';

type Given = {
  access: Pick<StudioAccess, 'store' | 'addLog'>;
  signal: AbortSignal;
  reconnectDestinationIsolated: (id: string) => Promise<unknown>;
};

/** Adds the destinations that one broadcast has lost to it again, without touching the others. */
export const createDestinationWatch = ({ access: { store, addLog }, signal, reconnectDestinationIsolated }: Given) => {
  const scheduler = createDestinationReconnectScheduler();
  const ownIds = () => store.getState().veroDestinationIds;
  const offlineIds = () =>
    store
      .getState()
      .destinations.filter(({ id, status }) => status === 'Offline' && ownIds().includes(id))
      .map(({ id }) => id);

  const showReconnecting = () => {
    const reconnectingDestinationIds = ownIds().filter(scheduler.isTrying);
    // The filter builds a new array each time, so the ids are compared as text to leave the store
    // alone when nothing changed.
    if (reconnectingDestinationIds.join() !== store.getState().reconnectingDestinationIds.join())
      patch(store, { reconnectingDestinationIds });
  };
  const report = (ids: readonly string[], status: DestinationStatus) => {
    for (const id of ids.filter((one) => ownIds().includes(one))) {
      if (status === 'Offline') scheduler.markDown(id, performance.now());
      else scheduler.markUp(id);
    }
    showReconnecting();
  };
  const reconnect = async ({ id, attempt }: { id: string; attempt: number }) => {
    addLog(`[destination] isolated reconnect attempt ${attempt}/${MAX_RECONNECTS} for destination ${id}`);
    await reconnectDestinationIsolated(id);
    if (signal.aborted) return;
    scheduler.settleFailure(id, performance.now());
    showReconnecting();
  };

  // Destinations that were lost before the watch began are taken up here.
  report(offlineIds(), 'Offline');
  return {
    report,
    // Without the first check, a broadcast with no destinations would count as all offline, since
    // 0 equals 0.
    areAllOffline: () => ownIds().length > 0 && offlineIds().length === ownIds().length,
    pollDestinationReconnects: (now: number) => {
      for (const due of scheduler.poll(now)) reconnect(due);
    },
  };
};
