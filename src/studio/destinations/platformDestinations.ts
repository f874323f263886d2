/*
 * Carries out the operator's changes to the list of destinations: adding one from a connected
 * account, switching it on or off, and removing it. Each action first asks `isOwner`, then writes
 * a new list to the store. Adding and removing have the accounts read again afterwards. Switching
 * compares the destination with the stored accounts instead, to see whether the platform allows
 * broadcasts there.
 */
import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import { trimmed } from '../../../bridge/reading';
import type { Store } from '../../store';
import { isBroadcasting, type Notices, type StudioState } from '../runtime';
import { isPlatformDestinationMatch } from './accounts/reconciliation';
import type { OwnerGuard } from './ownerGuard';
import { platformLabel } from './platforms/catalogue';
import { getPlatformDisclaimerProps } from './platforms/disclaimer';
import { sameDestinationTarget } from './records/accounts';
import { isSelected, withoutWaiting } from './records/selection';
import { firstPresent } from './records/texts';

/** A destination that the operator has picked from a connected account. */
export type ChosenDestination = Partial<
  Pick<
    DestinationRecord,
    | 'externalId'
    | 'name'
    | 'destinationName'
    | 'serviceName'
    | 'userNames'
    | 'accountId'
    | 'accountName'
    | 'accountPictureURL'
    | 'destinationPictureURL'
    | 'destinationType'
  >
>;

type Given = {
  store: Store<StudioState>;
  notices: Notices;
  /**
   * Gets the text for the refusal; the action ends without a change when the result is false.
   */
  isOwner: OwnerGuard;
  addLog: (line: string) => void;
  /** Reads the accounts again, to check the choice. It must start after the state has changed. */
  checkAccounts: () => void;
  now?: () => number;
};

/**
 * Builds a selected record that is ready to broadcast. The three name fields each prefer
 * `destinationName` and then fall back in their own order, ending with the external id, so a
 * sparse item still gets a name.
 */
const recordOf = (platform: string, item: ChosenDestination, now: number): DestinationRecord => {
  const { destinationName, serviceName, name, userNames, externalId } = item;
  const shownName = firstPresent(name, externalId);
  // For platform `youtube`, external id `UC 1` and time 5 this gives `youtube-uc-1-5`. The time
  // keeps a destination that is removed and added again from getting its old id.
  return {
    id: `${platform}-${firstPresent(externalId, name)}-${now}`.replace(/\s+/g, '-').toLowerCase(),
    name: `${platformLabel(platform)} - ${shownName}`,
    type: 'platform',
    platform,
    accountName: item.accountName,
    accountId: item.accountId || item.accountName,
    destinationName: firstPresent(destinationName, name, serviceName, userNames, externalId),
    serviceName: firstPresent(destinationName, serviceName, name, userNames, externalId),
    userNames: firstPresent(destinationName, userNames, name, serviceName, externalId),
    accountPictureURL: item.accountPictureURL,
    destinationPictureURL: item.destinationPictureURL,
    destinationType: item.destinationType,
    externalId: trimmed(externalId),
    enabled: true,
    status: 'Ready',
  };
};

/** The operator's actions to add, select, deselect and remove destinations. */
export const createPlatformDestinations = (given: Given) => {
  const { store, notices, isOwner, addLog, checkAccounts, now = Date.now } = given;

  /** The notice to show if the platform does not allow broadcasts there. */
  const disclaimerOf = (destination: DestinationRecord) => {
    // Looks through the matching entries of all accounts for one that is not allowed or lacks
    // scopes. If none is found, also when no account lists the destination, the result is
    // undefined and nothing blocks the selection.
    const entry = store
      .getState()
      .platformAccounts.flatMap((account) =>
        account.destinations.filter((candidate) => isPlatformDestinationMatch(destination, account, candidate)),
      )
      .find(({ isAllowedStream, missingScopes }) => !isAllowedStream || missingScopes.length > 0);
    return entry && getPlatformDisclaimerProps(destination.platform, entry.missingScopes);
  };

  return {
    addPlatformDestination: (platform: string, item: ChosenDestination) => {
      if (!isOwner('Contributors cannot add platform destinations.')) return;
      const { destinations } = store.getState();
      // The same target is not added twice, even though the new record would have another id.
      // Nothing is logged or read in that case.
      if (destinations.some((destination) => sameDestinationTarget(destination, { platform, ...item }))) return;
      addLog(`[destination] added ${platformLabel(platform)} destination: ${firstPresent(item.name, item.externalId)}`);
      const added = recordOf(platform, item, now());
      store.update((state) => ({ ...state, destinations: [...state.destinations, added] }));
      checkAccounts();
    },

    toggleDestination: (id: string) => {
      if (!isOwner('Only the production owner can change destinations.')) return;
      const destination = store.getState().destinations.find((candidate) => candidate.id === id);
      // An unknown id changes nothing, as the destination may have been removed already.
      if (!destination) return;
      const disclaimer = disclaimerOf(destination);
      if (disclaimer) {
        notices.showNoticeModal(disclaimer);
        const label = platformLabel(destination.platform);
        addLog(
          `[destination] ${destination.name} was disabled because ${label} does not allow this destination to stream yet.`,
        );
      }
      store.update((state) => ({
        ...state,
        destinations: state.destinations.map((candidate) => {
          if (candidate.id !== id) return candidate;
          // With a disclaimer the destination always ends up deselected, whether it was selected
          // before or not. Otherwise the selection flips.
          const enabled = !disclaimer && !isSelected(candidate);
          // Decides what `Offline` means. On air, switching off a lost destination sets
          // `veroStatus` to `stopped`; off air, selecting an offline one makes it `Ready` again.
          // Selecting a lost destination of the running broadcast leaves its `Offline` status
          // alone.
          const isOfBroadcast = isBroadcasting(state) && state.veroDestinationIds.includes(id);
          const isLost = isOfBroadcast && candidate.status === 'Offline';
          return {
            ...withoutWaiting(candidate),
            enabled,
            // Viewers there lose nothing, so it does not wait for "Apply live changes".
            ...(isLost && !enabled && { veroStatus: 'stopped' }),
            // Forget that it was offline in the last broadcast.
            ...(enabled && !isOfBroadcast && candidate.status === 'Offline' && { status: 'Ready' }),
          };
        }),
      }));
    },

    removeDestination: (id: string) => {
      if (!isOwner('Only the production owner can remove destinations.')) return;
      // Filters the list as it is at this moment, so other changes to it are kept, and an unknown
      // id removes nothing.
      store.update((state) => ({
        ...state,
        destinations: state.destinations.filter((destination) => destination.id !== id),
      }));
      checkAccounts();
    },
  };
};
