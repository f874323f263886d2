/*
 * Takes a change of destinations from the request to its outcome. The returned function raises the
 * updating flag, works out the difference once its turn comes, marks the records, sends the
 * request and then polls until the reports match the change or time runs out. An accepted change
 * is settled for each destination, a refused one is given up, and a silent one is judged by who
 * receives. Unless the broadcast ends, each of these outcomes lowers the flag again.
 */
import type { DestinationSyncResult } from '../../../../bridge/broadcast/stream';
import { messageOf } from '../../../../bridge/reading';
import { patch } from '../../../store';
import {
  type DestinationRecord,
  type DestinationVeroStatus,
  diffVeroDestinationIds,
  extractVeroDestinationIds,
  hasVeroDestinationChanges,
  matchVeroIdsToDestinations,
  nextVeroDestinationIds,
  resolveVeroDestinationStatuses,
  splitUnsettledDestinations,
  unchangedDestinationsStayedVero,
  type VeroDestinationDelta,
  type VeroIdReport,
  waitingVeroChanges,
  withoutStreamKeys,
} from '../../destinations';
import { isSilence } from '../../webrtc';
import { askWhoReceives } from '../activeVero';
import type { StudioAccess } from '../studioAccess';
import { pause } from '../waiting';
import { createChangeNotices } from './changeNotices';
import type { DestinationSync } from './destinationSync';

const CONFIRM_WITHIN_MS = 12_000;
const CONFIRM_EVERY_MS = 1000;

const REFUSED = 'The destination change could not be applied. Please try again.';
const platformOf = ({ platform, type }: Partial<DestinationRecord> = {}) => platform || type || 'unknown';

type Given = { access: StudioAccess; signal: AbortSignal; sync: DestinationSync; askWhoReceives: () => void };

/**
 * Applies a changed selection to the running broadcast. Destinations that stay are not interrupted. An added one counts
 * as on air once the service confirms that it receives. A late answer never reaches the next broadcast.
 */
export const createDestinationChanges = ({ access, signal, sync, askWhoReceives: askUntilSettled }: Given) => {
  const { store, addLog } = access;
  const notices = createChangeNotices({ access, signal });
  const { getState } = store;
  const recordOf = (id: string) => getState().destinations.find((one) => one.id === id);
  const log = (id: string, line: string) =>
    addLog(`[destination] id=${id} platform=${platformOf(recordOf(id))} ${line}`);
  const namesOf = (ids: string[]) => ids.map((id) => recordOf(id)?.name || platformOf(recordOf(id)));

  // Where statusOf gives undefined, the record keeps its fields, since spreading undefined adds
  // nothing.
  const mark = (statusOf: (id: string) => Partial<DestinationRecord> | undefined) =>
    getState().destinations.map((one) => ({ ...one, ...statusOf(one.id) }));

  // Runs before the request is sent, so the operator sees progress at once. settle later relies on
  // the starting mark to notice that a report has replaced it.
  const announce = ({ added, removed, unchanged }: VeroDestinationDelta) => {
    patch(store, {
      destinations: mark((id) => {
        if (added.includes(id)) return { veroStatus: 'starting' };
        return removed.includes(id) ? { veroStatus: 'stopping' } : undefined;
      }),
    });
    for (const id of added) log(id, 'action=add publish-start (starting; not Vero until confirmed)');
    for (const id of removed) log(id, 'action=remove stop-requested (only this destination)');
    addLog(
      `[destination] applying live destination changes: +${added.length} -${removed.length}; unchanged=${unchanged.length} (untouched)`,
    );
  };

  /** Asks again and again: the service needs a moment to connect, and not every answer names the destinations. */
  const confirm = async ({ added, removed }: VeroDestinationDelta, taken: DestinationSyncResult) => {
    // hasData is needed because an empty report would otherwise confirm a pure removal: nothing is
    // added, and the removed id is not in the list.
    const isDone = ({ veroIds, hasData }: VeroIdReport) =>
      hasData && added.every((id) => veroIds.includes(id)) && !removed.some((id) => veroIds.includes(id));
    // Object() turns a missing or false value into an object, so reading destinations from a
    // silent answer gives undefined instead of throwing.
    const reported = extractVeroDestinationIds(Object(taken.ok && taken.raw).destinations);
    const own = matchVeroIdsToDestinations(reported, getState().destinations);
    // The answer to the change may already name the right destinations, and then nobody has to be
    // asked.
    if (isDone(own)) return own;
    let report: VeroIdReport = { veroIds: [], hasData: false };
    const until = performance.now() + CONFIRM_WITHIN_MS;
    while (performance.now() < until) {
      const heard = await askWhoReceives(access);
      signal.throwIfAborted();
      // An answer with neither data nor strangers does not replace an earlier, more useful one. At
      // the deadline the last kept report is returned, even if it does not match.
      if (heard?.hasData || heard?.strangers) report = heard;
      if (isDone(report)) break;
      await pause(CONFIRM_EVERY_MS);
    }
    return report;
  };

  const LINES: Partial<Record<DestinationVeroStatus, string>> = {
    starting: 'still connecting; Vero as soon as the service confirms it',
    vero: 'publish-confirmed status=Vero (confirmedByBackend=true)',
    unconfirmed:
      'publish-unconfirmed status=Offline (no per-destination confirmation before the deadline; NOT shown Vero; existing destinations unaffected)',
    failed: 'publish-failure status=Failed (reported by the backend; existing destinations unaffected)',
    stopped: 'stop-confirmed',
    stopping: 'stop-requested (finalizing)',
  };

  const settle = (delta: VeroDestinationDelta, report: VeroIdReport) => {
    const { added, removed } = delta;
    const statuses = resolveVeroDestinationStatuses(delta, report);
    // Read after the polling, because reports may have changed the list while this was waiting.
    const { veroDestinationIds } = getState();
    for (const id of added) {
      const { status, veroStatus } = recordOf(id) ?? {};
      // The service may have reported them on air, or as failed, before it was asked. Either report ends `starting`.
      if (veroDestinationIds.includes(id)) statuses[id] = 'vero';
      else if (statuses[id] !== 'vero' && status === 'Offline' && veroStatus !== 'starting') statuses[id] = 'failed';
    }
    const isStarting = (id: string) => statuses[id] === 'starting';
    // Those that failed or stay unconfirmed remain in the expected set.
    for (const id of added) if (statuses[id] === 'vero' || isStarting(id)) sync.expected.delete(id);
    // Leave out destinations that the operator has removed in the meantime.
    const next = nextVeroDestinationIds(delta, statuses);
    patch(store, {
      veroDestinationUpdating: false,
      veroDestinationIds: next.filter((id) => added.includes(id) || veroDestinationIds.includes(id)),
      destinations: mark((id) => {
        // A starting destination becomes Ready, a confirmed one VERO, and any other added one
        // Offline. A removed one goes Offline only when it has stopped; while it is still
        // stopping, its status is left alone.
        const veroStatus = statuses[id];
        if (isStarting(id)) return { veroStatus, status: 'Ready' };
        if (added.includes(id)) return { veroStatus, status: veroStatus === 'vero' ? 'VERO' : 'Offline' };
        if (!removed.includes(id)) return undefined;
        return { veroStatus, ...(veroStatus === 'stopped' && { status: 'Offline' }) };
      }),
    });
    for (const id of [...added, ...removed]) log(id, LINES[statuses[id] ?? 'stopped'] ?? '');
    addLog(
      `[destination] apply complete: existingDestinationsRemainedConnected=${unchangedDestinationsStayedVero(delta, report)} (no FFmpeg restart, no timeline reset).`,
    );
    const { failed, unconfirmed } = splitUnsettledDestinations(delta, statuses);
    // Destinations that are still connecting get further questions instead of a notice. The notice
    // is for those that failed or could not be confirmed.
    if (added.some(isStarting)) askUntilSettled();
    if (failed.length + unconfirmed.length > 0) notices.tellIncomplete(namesOf(failed), namesOf(unconfirmed));
  };

  const giveUp = ({ added, removed }: VeroDestinationDelta, failure: unknown) => {
    // The text passes through withoutStreamKeys once, before both the notice and the log use it.
    const message = withoutStreamKeys(
      messageOf(failure, 'Unable to update live destinations.'),
      getState().destinations,
    );
    patch(store, {
      veroDestinationUpdating: false,
      destinations: getState().destinations.map((one) => {
        if (added.includes(one.id)) return { ...one, veroStatus: 'failed' };
        if (!removed.includes(one.id)) return one;
        // Takes the stopping mark off again, since the removal did not happen. The list of live
        // ids was not touched, so it needs no repair.
        const { veroStatus: _stopping, ...destination } = one;
        return destination;
      }),
    });
    notices.tellFailed(message);
    addLog(`[destination] live destination update failed: ${message}; existing destinations remain live.`);
  };

  /** Removed destinations count as lost, so `destinationWatch.ts` repeats the removal until the service answers. */
  const leaveOpen = ({ added, removed }: VeroDestinationDelta) => {
    patch(store, {
      veroDestinationUpdating: false,
      destinations: mark((id) => {
        // Nothing confirms the added ones, so they are shown as Offline, and the notice asks the
        // operator to add them again.
        if (added.includes(id)) return { veroStatus: 'unconfirmed', status: 'Offline' };
        return removed.includes(id) ? { veroStatus: 'stopped', status: 'Offline' } : undefined;
      }),
    });
    notices.tellUnanswered(namesOf(added), namesOf(removed));
    addLog('[destination] no answer to the change, and nobody says who receives.');
  };

  /**
   * The service may have made the change although its answer was lost. The destinations that receive show whether it
   * did.
   */
  const settleUnanswered = (delta: VeroDestinationDelta, report: VeroIdReport, message: string) => {
    const isReceiving = (id: string) => report.veroIds.includes(id);
    // Take A and B on air, with C added and A removed. A report of A and B means nothing changed,
    // so the change is given up. B and C, or B alone, means that something did, so it is settled.
    const isAsBefore = delta.removed.every(isReceiving) && !delta.added.some(isReceiving);
    // An added destination may be the one that the Studio does not recognize.
    if (!report.hasData || (isAsBefore && report.strangers)) leaveOpen(delta);
    else if (isAsBefore) giveUp(delta, new Error(message));
    else settle(delta, report);
  };

  /** Applies all changes that wait, or only adds these destinations. */
  return async (addedIds?: readonly string[]): Promise<void> => {
    const { isVero, isStartingVero, veroDestinationUpdating, veroStreamId } = getState();
    // The flag also keeps out a second call while the first is still waiting. It is raised before
    // the first await, so no other call can slip in between.
    if (!isVero || isStartingVero || veroDestinationUpdating) return;
    if (!veroStreamId) {
      addLog('[destination] cannot update live destinations because the live stream id is missing.');
      return;
    }
    patch(store, { veroDestinationUpdating: true });
    // Declared outside the try so that giveUp knows what was announced. If the failure comes
    // before that, it is empty and no record changes.
    let delta: VeroDestinationDelta = { added: [], removed: [], unchanged: [] };
    try {
      // The difference is worked out inside the turn, because an earlier turn may have changed who
      // is on air.
      const answer = await sync.inTurn(async () => {
        signal.throwIfAborted();
        const { veroDestinationIds } = getState();
        delta = addedIds
          ? diffVeroDestinationIds(veroDestinationIds, [...veroDestinationIds, ...addedIds])
          : waitingVeroChanges(getState());
        if (!hasVeroDestinationChanges(delta)) return undefined;
        announce(delta);
        const taken = await sync.send(delta);
        signal.throwIfAborted();
        // No answer object or a plain refusal ends here. Silence goes on, because the service may
        // have made the change all the same.
        if (!taken || (!taken.ok && !isSilence(taken.status))) throw new Error(taken?.message || REFUSED);
        // Comes after the refusal check, so a refused change leaves nothing in the set.
        for (const id of delta.added) sync.expected.add(id);
        return taken;
      });
      // Undefined means that there was nothing to change. No record was marked, so only the flag
      // has to be lowered.
      if (!answer) {
        patch(store, { veroDestinationUpdating: false });
        addLog('[destination] live destinations are already up to date.');
        return;
      }
      const report = await confirm(delta, answer);
      signal.throwIfAborted();
      if (answer.ok) settle(delta, report);
      else settleUnanswered(delta, report, answer.message);
    } catch (failure) {
      // The signal checks above throw into this block too. After an abort nothing is written, so
      // the records and notices of a later broadcast stay as they are.
      if (!signal.aborted) giveUp(delta, failure);
    }
  };
};
