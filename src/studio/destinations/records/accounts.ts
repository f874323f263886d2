/*
 * Decides whether two records mean the same destination, and whether a destination belongs to a
 * connected account. The first question is answered strictly, with upper and lower case kept
 * apart; the second ignores case in the platform and accepts several kinds of id.
 * `accountHasVeroDestination` builds on the second to tell whether an account is in use.
 */
import type { ConnectedPlatformAccount, DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { normalized } from './texts';

/** The fields that identify one destination on a platform. */
export type DestinationTarget = Pick<
  DestinationRecord,
  'platform' | 'accountId' | 'accountName' | 'externalId' | 'destinationName'
> & { name?: string };

/**
 * The order of the arguments matters, because `other` decides what is compared. If it has an
 * external id, the ids must be equal; if not, the names decide, even when `destination` has an id.
 */
export const sameDestinationTarget = (destination: DestinationTarget, other: DestinationTarget): boolean => {
  // The account's name stands in only when there is no id, so a record with an id does not equal
  // one that has only the name.
  const accountOf = (target: DestinationTarget) => trimmed(target.accountId) || trimmed(target.accountName);
  const nameOf = (target: DestinationTarget) => trimmed(target.destinationName) || trimmed(target.name);
  if (trimmed(destination.platform) !== trimmed(other.platform)) return false;
  if (accountOf(destination) !== accountOf(other)) return false;
  return trimmed(other.externalId)
    ? trimmed(destination.externalId) === trimmed(other.externalId)
    : nameOf(destination) === nameOf(other);
};

type AccountTargets = Pick<ConnectedPlatformAccount, 'platform' | 'accountId'> & {
  destinations?: { destinationId: string }[];
};

export const accountMatchesDestination = (destination: DestinationRecord, account: AccountTargets): boolean => {
  const accountId = trimmed(account.accountId);
  if (!accountId || normalized(destination.platform) !== normalized(account.platform)) return false;
  // The account's id is also looked for in `accountName`, so a record that holds the id in that
  // field still matches.
  if (destination.accountId === accountId || destination.accountName === accountId) return true;
  const externalId = trimmed(destination.externalId);
  // Without this, a destination that has no external id could match an account's entry whose id is
  // blank too.
  if (!externalId) return false;
  return (
    externalId === accountId ||
    (account.destinations ?? []).some(({ destinationId }) => trimmed(destinationId) === externalId)
  );
};

/** Whether a broadcast uses the account, or is about to. Then it must not be disconnected. */
export const accountHasVeroDestination = (
  destinations: readonly DestinationRecord[],
  account: AccountTargets,
  isBroadcasting: boolean,
): boolean =>
  destinations.some(
    (destination) =>
      accountMatchesDestination(destination, account) &&
      (normalized(destination.status) === 'vero' ||
        ['starting', 'stopping'].includes(normalized(destination.veroStatus)) ||
        (isBroadcasting && destination.enabled)),
  );

/**
 * Only an explicit flag rules an account out. An account that lacks all three fields counts as
 * usable.
 */
export const isUsableAccount = ({ isValid, revoked, needsReauth }: Partial<ConnectedPlatformAccount>): boolean =>
  isValid !== false && revoked !== true && needsReauth !== true;
