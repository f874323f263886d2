/** Asking the service what it has on air. */

import type { ActiveVeroAnswer } from '../../../bridge/stream';
import {
  extractVeroDestinationIds,
  isOwnActiveVero,
  matchVeroIdsToDestinations,
  type VeroIdReport,
} from '../destinations';
import type { Attempt } from './attempts';
import { type StudioAccess, signedBy } from './studioAccess';
import { pause, within } from './waiting';

const VERO_GATE_TIMEOUT_MS = 30_000;
const GATE_POLL_MS = 750;

const askActiveVero = async (access: StudioAccess): Promise<ActiveVeroAnswer | undefined> => {
  const userId = String(access.session().user?._id ?? '');
  return access.host.getActiveVero?.({ ...signedBy(access), userId }).catch(() => undefined);
};

const isActiveVeroOf = (answer: ActiveVeroAnswer | undefined, streamId: string): boolean =>
  answer?.isVero === true && answer.streamId.trim() === streamId.trim();

/** Whether the attempt went on air in time. The socket usually says so first; the poll is for when it cannot. */
export const awaitVero = async (access: StudioAccess, { generation, streamId, during }: Attempt): Promise<boolean> => {
  const { machine } = access;
  const isVero = () => machine.getSnapshot().state === 'vero';
  if (isVero()) return true;

  let isWaiting = true;
  const poll = async () => {
    while (isWaiting) {
      const answer = await askActiveVero(access);
      if (isWaiting && isActiveVeroOf(answer, streamId)) machine.dispatch({ type: 'SERVER_VERO', generation });
      else await pause(GATE_POLL_MS);
      if (machine.getSnapshot().gate.serverVero) return;
    }
  };
  let stopListening = () => {};
  const confirmed = new Promise<void>((resolve) => {
    stopListening = machine.subscribe(() => isVero() && resolve());
  });
  poll();
  try {
    await within(VERO_GATE_TIMEOUT_MS, during(confirmed));
    return isVero();
  } finally {
    isWaiting = false;
    stopListening();
  }
};

/** Which destinations publish, asked until these are among them. Without data the service has not said. */
export const pollActiveVeroDestinations = async (
  access: StudioAccess,
  wantedIds: readonly string[],
  { attempts = 12, intervalMs = 1000 } = {},
): Promise<VeroIdReport> => {
  let report: VeroIdReport = { veroIds: [], hasData: false };
  for (let attempt = 1; attempt <= attempts; attempt += 1) {
    const answer = await askActiveVero(access);
    const { veroStreamId, destinations } = access.store.getState();
    if (answer?.ok && isOwnActiveVero(answer, veroStreamId)) {
      report = matchVeroIdsToDestinations(extractVeroDestinationIds(answer.destinations), destinations);
      if (report.hasData && wantedIds.every((id) => report.veroIds.includes(id))) break;
    }
    if (attempt < attempts) await pause(intervalMs);
  }
  return report;
};
