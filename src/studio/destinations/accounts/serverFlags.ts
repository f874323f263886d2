import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';

/** By platform and id: whether the service has a destination selected for all devices of the account. */
export type ServerFlags = Record<string, boolean | undefined>;

const idOf = (platform: string, destinationId: string) => `${platform}:${trimmed(destinationId)}`;

export const serverFlagsOf = (accounts: readonly ConnectedPlatformAccount[]): ServerFlags =>
  Object.fromEntries(
    accounts.flatMap(({ platform, destinations }) =>
      destinations.map(({ destinationId, isSelected }) => [idOf(platform, destinationId), isSelected]),
    ),
  );

/**
 * The accounts with those flags only that have changed. The service repeats its selection with each list and does not
 * hear of a choice that is made here, so an old flag would undo it.
 */
export const withNewFlags = (
  accounts: readonly ConnectedPlatformAccount[],
  known: ServerFlags,
): ConnectedPlatformAccount[] =>
  accounts.map((account) => ({
    ...account,
    destinations: account.destinations.map(({ isSelected, ...entry }) =>
      isSelected === undefined || known[idOf(account.platform, entry.destinationId)] === isSelected
        ? entry
        : { ...entry, isSelected },
    ),
  }));
