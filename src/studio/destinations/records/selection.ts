import type { ConnectedPlatformAccount, DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { isContributor, isRtmpInput, type RelayRecord } from '../../remote';
import { isApiPlatform } from '../platforms/catalogue';

/** The destinations of the next broadcast. Guests and RTMP inputs are relays too, but do not count as destinations. */
export const enabledBroadcastTargets = (destinations: readonly DestinationRecord[], relays: readonly RelayRecord[]) => {
  const enabledDestinations = destinations.filter(({ enabled }) => enabled);
  const enabledRelays = relays.filter(
    (relay) => relay.enabled === true && !isContributor(relay) && !isRtmpInput(relay),
  );
  return { enabledDestinations, enabledRelays, hasAny: enabledDestinations.length + enabledRelays.length > 0 };
};

/** Sorted, so that two selections can be compared. */
export const selectedDestinationIds = (destinations: readonly DestinationRecord[]): string[] =>
  destinations
    .filter(({ enabled }) => enabled)
    .map(({ id }) => id)
    .sort();

/**
 * An id that is the same on every launch. Only destinations to which the service streams have one; else it is empty.
 */
export const stableDestinationId = ({ type, platform, externalId }: DestinationRecord): string =>
  type === 'platform' && isApiPlatform(platform) && trimmed(externalId) ? `${platform}:${trimmed(externalId)}` : '';

/** Leaves out what the operator has deselected on another device. */
export const dropServerDeselectedIds = (
  savedIds: readonly string[],
  accounts: readonly ConnectedPlatformAccount[],
): string[] => {
  const deselected = accounts
    .filter(({ platform }) => isApiPlatform(platform))
    .flatMap(({ platform, destinations }) =>
      destinations
        .filter(({ destinationId, isSelected }) => trimmed(destinationId) && isSelected === false)
        .map(({ destinationId }) => `${platform}:${trimmed(destinationId)}`),
    );
  return savedIds.filter((id) => !deselected.includes(id));
};
