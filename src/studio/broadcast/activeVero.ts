/** Asking the service what it has on air. */

import type { ActiveVeroAnswer } from '../../../bridge/broadcast/stream';
import {
  extractConnectingDestinationIds,
  extractFailedDestinationIds,
  extractListedDestinationIds,
  extractVeroDestinationIds,
  isOwnActiveVero,
  matchVeroIdsToDestinations,
  type VeroIdReport,
} from '../destinations';
import { isSilence } from '../webrtc';
import type { Attempt } from './attempts';
import { type StudioAccess, signedBy } from './studioAccess';
import { pause, within } from './waiting';

const VERO_GATE_TIMEOUT_MS = 30_000;
const GATE_POLL_MS = 750;
const ANSWERS_WITHIN_MS = 5000;

const askActiveVero = async (access: StudioAccess): Promise<ActiveVeroAnswer | undefined> => {
  const userId = String(access.session().user?._id ?? '');
  return access.host.getActiveVero?.({ ...signedBy(access), userId }).catch(() => undefined);
};

/**
 * Whether the service answers at all, even with a refusal. If it does not, `words` is the plain text that came in its
 * place.
 */
export const seekService = async (access: StudioAccess): Promise<{ isThere: boolean; words?: string }> => {
  if (!access.host.getActiveVero) return { isThere: true };
  const answer = await within(ANSWERS_WITHIN_MS, askActiveVero(access));
  if (!answer) return { isThere: false };
  if (answer.ok || !isSilence(answer.status)) return { isThere: true };
  return { isThere: false, ...(answer.isPlainText && { words: answer.message }) };
};

const isActiveVeroOf = (answer: ActiveVeroAnswer | undefined, streamId: string): boolean =>
  answer?.isVero === true && answer.streamId.trim() === streamId.trim();

/**
 * Whether the attempt went on air in time. The socket usually reports it first; the poll helps if the socket is down.
 */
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

/**
 * `listedIds` has all destinations that the answer names, also those that do not receive. `connectingStrangers` says how
 * many of the strangers do not receive yet.
 */
export type Receivers = Required<VeroIdReport> & { listedIds: string[]; connectingStrangers: number };

/**
 * Asks which of the Studio's destinations receive the broadcast, and which have failed. Gives nothing if there is no
 * answer.
 */
export const askWhoReceives = async (access: StudioAccess): Promise<Receivers | undefined> => {
  const answer = await within(ANSWERS_WITHIN_MS, askActiveVero(access));
  const { veroStreamId, destinations } = access.store.getState();
  if (!answer?.ok) return undefined;
  if (!isOwnActiveVero(answer, veroStreamId))
    return { veroIds: [], failedIds: [], listedIds: [], strangers: 0, connectingStrangers: 0, hasData: false };
  const own = (veroIds: string[]) => matchVeroIdsToDestinations({ veroIds, hasData: true }, destinations).veroIds;
  const receiving = matchVeroIdsToDestinations(extractVeroDestinationIds(answer.destinations), destinations);
  const listedIds = own(extractListedDestinationIds(answer.destinations));
  const connecting = extractConnectingDestinationIds(answer.destinations);
  return {
    ...receiving,
    strangers: receiving.strangers ?? 0,
    connectingStrangers: connecting.filter((id) => own([id]).length === 0).length,
    hasData: receiving.hasData || listedIds.length > 0,
    failedIds: own(extractFailedDestinationIds(answer.destinations)),
    listedIds,
  };
};
