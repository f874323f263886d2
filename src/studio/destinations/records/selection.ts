import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { isContributor, isRtmpInput, type RelayRecord } from '../../remote';
import { isApiPlatform } from '../platforms/catalogue';

/** The operator has selected it, whether or not it can be used now. */
export const isSelected = ({ enabled, isWaiting }: Pick<DestinationRecord, 'enabled' | 'isWaiting'>): boolean =>
  enabled || isWaiting === true;

export const withoutWaiting = ({ isWaiting: _joined, ...destination }: DestinationRecord): DestinationRecord =>
  destination;

export const NOT_LOADED = 'Not loaded yet';

/** Why a selected destination is left out of the broadcast, or nothing. */
export const whyLeftOut = ({ type, enabled, isWaiting, status }: DestinationRecord): string | undefined => {
  if (enabled || !isWaiting) return undefined;
  if (type === 'rtmp') return 'Enter the stream key';
  return status === 'Offline' ? 'Connect the account' : NOT_LOADED;
};

/** Why a destination gets nothing of the running broadcast, with what to check. Empty if nothing is known. */
export const whyLost = (
  { id, type, status, veroError }: DestinationRecord,
  keptDestinationIds: readonly string[],
): string => {
  if (!veroError || status !== 'Offline') return '';
  const isKeyRight = type !== 'rtmp' || keptDestinationIds.includes(id);
  return isKeyRight
    ? veroError
    : `${veroError.replace(/\.?$/, '.')} Check the key, the server and the platform's page.`;
};

type Targets = { destinations: readonly DestinationRecord[]; relays: readonly RelayRecord[] };

/** Guests and RTMP inputs are relays, too, but do not count as destinations. */
const hasRelay = ({ relays }: Targets): boolean =>
  relays.some((relay) => relay.enabled === true && !isContributor(relay) && !isRtmpInput(relay));

/** Whether the operator has selected anything. */
export const hasSelectedTarget = (targets: Targets): boolean =>
  targets.destinations.some(isSelected) || hasRelay(targets);
/** Whether a broadcast that starts now would reach anything. */
export const hasUsableTarget = (targets: Targets): boolean =>
  targets.destinations.some(({ enabled }) => enabled) || hasRelay(targets);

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
