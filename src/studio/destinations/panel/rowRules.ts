/*
 * Holds the rules that the panel's rows and counters share: which destinations are listed, what
 * their badge says, whether they can be removed, and which name and picture stand for them. The
 * functions are pure and read records and state passed in by the caller. For removal,
 * destinationRemovalLock first finds the reason, and destinationRemovalBlockedText then turns it
 * into advice.
 */
import type { ConnectedPlatformAccount, DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { isBroadcasting, type StudioState } from '../../runtime';
import { isSelected, whyLeftOut } from '../records/selection';
import { firstPresent, looksLikeId } from '../records/texts';
import { type ElapsedClock, linkedInCountdown, linkedInLeadInActive } from './linkedInLeadIn';

/** During a broadcast, a deselected destination stays in the list until it has been taken out, also while it is lost. */
export const isListedDestination = (
  destination: DestinationRecord,
  veroDestinationIds: readonly string[],
  isRunning = true,
): boolean =>
  isSelected(destination) ||
  (isRunning &&
    (veroDestinationIds.includes(destination.id) ||
      destination.status === 'VERO' ||
      ['starting', 'vero', 'stopping'].includes(destination.veroStatus ?? '')));

/** The destinations that get the picture now. */
export const receivingCount = ({
  destinations,
  veroDestinationIds,
}: Pick<StudioState, 'destinations' | 'veroDestinationIds'>): number =>
  destinations.filter(({ id, status }) => status === 'VERO' && veroDestinationIds.includes(id)).length;

/** Includes destinations that Studio no longer tries to reconnect: they need the operator's attention most. */
export const troubledDestinationCount = (state: StudioState): number => {
  const { destinations, veroDestinationIds, reconnectingDestinationIds } = state;
  const isRunning = isBroadcasting(state);
  // Being offline is trouble only for a destination that belongs to the running broadcast. A
  // selected one that has not been added yet may be offline without being counted. The tests are
  // joined by "or", so a destination with two problems counts once.
  return destinations.filter(
    (one) =>
      isListedDestination(one, veroDestinationIds, isRunning) &&
      (one.veroStatus === 'failed' ||
        reconnectingDestinationIds.includes(one.id) ||
        (one.status === 'Offline' && veroDestinationIds.includes(one.id))),
  ).length;
};

export type RemovalLock = 'starting' | 'vero' | 'stopping';
/**
 * Both flags describe the studio as a whole, not the single destination.
 */
type Running = { broadcastRunning: boolean; studioStarting: boolean };

/**
 * Finds why a destination cannot be removed at the moment; undefined means that it can. An offline
 * destination without a veroStatus gets no lock even during a broadcast, so a lost one can be
 * taken out.
 */
export const destinationRemovalLock = (
  { enabled, status, veroStatus }: DestinationRecord,
  { broadcastRunning, studioStarting }: Running,
): RemovalLock | undefined => {
  if (!broadcastRunning) return undefined;
  // Tested before the start, so a destination that is leaving reads 'stopping' even while the
  // studio is starting.
  if (veroStatus === 'stopping') return 'stopping';
  // The studio's start concerns the enabled destinations; a deselected one has no part in it and
  // stays free.
  if (veroStatus === 'starting' || (studioStarting && enabled)) return 'starting';
  return status === 'VERO' || veroStatus === 'vero' ? 'vero' : undefined;
};

/** `isKept`: the deselected ones stay on air, see `areLastKept`. `isUpdating`: a change is being applied. */
export const destinationRemovalBlockedText = (
  destination: DestinationRecord,
  lock: RemovalLock | undefined,
  { isKept, isUpdating }: { isKept: boolean; isUpdating: boolean },
): string => {
  // Must come first. A kept destination may also be 'stopping', and the advice to wait or to apply
  // the changes would not help while no other destination is selected.
  if (isKept && !isSelected(destination))
    return 'The show stays here until you select another destination. END VERO ends it.';
  // 'stopping' asks for patience only while an update is running. Without one the operator has to
  // act, so the lines below say how.
  if (lock === 'starting' || (lock === 'stopping' && isUpdating))
    return `This destination cannot be removed while it is ${lock}.`;
  if (!isSelected(destination)) return 'To stop sending here, press Apply live changes.';
  // An empty text means that nothing blocks the removal, and the row then shows its remove button.
  return lock ? 'To stop sending here, deselect it under Manage destinations, then press Apply live changes.' : '';
};

export const destinationPictureUrl = (
  destination: DestinationRecord,
  accounts: readonly ConnectedPlatformAccount[],
): string => {
  // The destination's own picture wins, and the accounts are not searched at all.
  if (destination.destinationPictureURL) return destination.destinationPictureURL;
  const ofPlatform = accounts.filter(({ platform }) => platform === destination.platform);
  // Finds what the account says about this destination, by comparing its destinationId with the
  // record's externalId.
  const entryOf = (account: ConnectedPlatformAccount | undefined) =>
    account?.destinations.find(({ destinationId }) => destinationId === destination.externalId);
  // Matches the account by id first; accountName is compared too, as it may hold that id. An empty
  // accountId is skipped, or it would match a record whose own id is empty. If nothing matches,
  // the first account of the platform that lists this destination is taken.
  const account =
    ofPlatform.find(
      ({ accountId }) => accountId && [destination.accountId, destination.accountName].includes(accountId),
    ) ?? ofPlatform.find(entryOf);
  return firstPresent(entryOf(account)?.pictureURL, destination.accountPictureURL, account?.pictureURL);
};

/** The most readable name of a destination. It is an id only if there is nothing better. */
export const hubDestinationName = (destination: DestinationRecord): string => {
  const { destinationName, serviceName, userNames, name, externalId, accountName, accountId } = destination;
  // The words "undefined" and "null" can arrive as text and are dropped like blanks. The order of
  // the fields is the order of preference.
  const names = [destinationName, serviceName, userNames, name, externalId, accountName, accountId]
    .map(trimmed)
    .filter((text) => text && text !== 'undefined' && text !== 'null');
  // Readable text in a later field beats an id in an earlier one: "123456" followed by "Harbour
  // Nights" gives "Harbour Nights". If there are just ids, the first is used.
  return names.find((text) => !looksLikeId(text)) ?? names[0] ?? 'Connected destination';
};

export type DestinationBadge = {
  label: string;
  kind: 'reconn' | 'countdown' | 'failed' | 'vero' | 'offline' | 'selected' | 'ready';
};

/**
 * Chooses one badge from several facts that may hold at once, so the order of the tests is the
 * rule. The destination's own progress comes before the studio's, and the plain status is asked
 * last.
 */
export const destinationStateLabel = (
  state: Pick<StudioState, 'isStartingVero' | 'reconnectingDestinationIds' | 'keptDestinationIds'>,
  destination: DestinationRecord,
  clock: ElapsedClock | undefined,
): DestinationBadge => {
  const { id, enabled, status, veroStatus } = destination;
  if (whyLeftOut(destination)) return { label: 'Left out', kind: 'offline' };
  // Stands before 'starting', so a LinkedIn destination shows its countdown and not a general
  // "Starting…" during the first minute.
  if (clock && linkedInLeadInActive(destination, clock)) return { label: linkedInCountdown(clock), kind: 'countdown' };
  if (veroStatus === 'starting') return { label: 'Starting…', kind: 'reconn' };
  if (veroStatus === 'stopping') return { label: 'Stopping…', kind: 'reconn' };
  if (veroStatus === 'failed') return { label: 'Failed', kind: 'failed' };
  if (state.isStartingVero && enabled) return { label: 'Starting…', kind: 'reconn' };
  // Tested before the status, because a destination being reconnected is often 'Offline' as well.
  // An id among the kept ones reads "Reconnecting", another one "Connecting".
  if (state.reconnectingDestinationIds.includes(id))
    return { label: state.keptDestinationIds.includes(id) ? 'Reconnecting' : 'Connecting', kind: 'reconn' };
  if (status === 'VERO') return { label: 'Vero', kind: 'vero' };
  if (status === 'Offline') return { label: 'Offline', kind: 'offline' };
  // With no broadcast state to show, the selection decides.
  return enabled ? { label: 'Selected', kind: 'selected' } : { label: 'Ready', kind: 'ready' };
};
