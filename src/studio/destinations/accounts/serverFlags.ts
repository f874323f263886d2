import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';

/** Whether the service has a destination selected for all devices of the account, by platform and id. */
export type ServerFlags = Record<string, boolean | undefined>;

const idOf = (platform: string, destinationId: string) => `${platform}:${trimmed(destinationId)}`;

export const serverFlagsOf = (accounts: readonly ConnectedPlatformAccount[]): ServerFlags =>
  Object.fromEntries(
    accounts.flatMap(({ platform, destinations }) =>
      destinations
        // Two accounts may offer the same page, and only one of them has a flag for it.
        .filter(({ isSelected }) => isSelected !== undefined)
        .map(({ destinationId, isSelected }) => [idOf(platform, destinationId), isSelected]),
    ),
  );

/**
 * Keeps only the flags that have changed. The service repeats its selection with each list, but does not learn of
 * choices made here, so an old flag would undo them.
 */
export const withNewFlags = (
  accounts: readonly ConnectedPlatformAccount[],
  known: ServerFlags,
): ConnectedPlatformAccount[] => {
  const now = serverFlagsOf(accounts);
  const isKnown = (id: string) => known[id] === now[id];
  return accounts.map((account) => ({
    ...account,
    destinations: account.destinations.map(({ isSelected, ...entry }) =>
      isSelected === undefined || isKnown(idOf(account.platform, entry.destinationId))
        ? entry
        : { ...entry, isSelected },
    ),
  }));
};
