import type { ConnectedPlatformAccount, DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { isContributor, isRtmpInput, type RelayRecord } from '../../remote';
import { isApiPlatform } from '../platforms/catalogue';

/** What the program would be sent to, were it to go out now. */
/** A guest on the stage is nobody's audience, and no more is an encoder that sends to the Studio. */
export const enabledBroadcastTargets = (destinations: readonly DestinationRecord[], relays: readonly RelayRecord[]) => {
  const enabledDestinations = destinations.filter(({ enabled }) => enabled);
  const enabledRelays = relays.filter(
    (relay) => relay.enabled === true && !isContributor(relay) && !isRtmpInput(relay),
  );
  return { enabledDestinations, enabledRelays, hasAny: enabledDestinations.length + enabledRelays.length > 0 };
};

/** In a fixed order, so that a selection can be compared with what is live. */
export const selectedDestinationIds = (destinations: readonly DestinationRecord[]): string[] =>
  destinations
    .filter(({ enabled }) => enabled)
    .map(({ id }) => id)
    .sort();

/** The same on every launch, for what the service streams to; empty for everything else. */
export const stableDestinationId = ({ type, platform, externalId }: DestinationRecord): string =>
  type === 'platform' && isApiPlatform(platform) && trimmed(externalId) ? `${platform}:${trimmed(externalId)}` : '';

/** Without what the operator has deselected on another device. */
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
