import type {
  ConnectedPlatformAccount,
  DestinationRecord,
  PlatformDestination,
} from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { isApiPlatform, platformLabel } from '../platforms/catalogue';
import { isUsableAccount } from '../records/accounts';
import { firstPresent } from '../records/texts';

export type AccountsOutcome = 'ok' | 'transient' | 'auth-invalid';

export type PlatformAccountsRefresh = {
  outcome: AccountsOutcome;
  authInvalid: boolean;
  accounts: ConnectedPlatformAccount[];
  destinations: DestinationRecord[];
  deselectedDestinationIds: string[];
  temporarilyUnavailable: boolean;
};

type Given = {
  outcome: AccountsOutcome;
  accounts: ConnectedPlatformAccount[];
  previousAccounts: ConnectedPlatformAccount[];
  destinations: DestinationRecord[];
};

/** Works out what a new list of accounts changes. If the service cannot be reached, accounts and destinations stay. */
export const reconcilePlatformAccounts = (given: Given): PlatformAccountsRefresh => {
  const { outcome, previousAccounts, destinations } = given;
  const unchanged = { outcome, destinations, deselectedDestinationIds: [], temporarilyUnavailable: false };

  if (outcome === 'auth-invalid') return { ...unchanged, authInvalid: true, accounts: [] };
  if (outcome === 'transient')
    return {
      ...unchanged,
      authInvalid: false,
      accounts: previousAccounts,
      temporarilyUnavailable: previousAccounts.length > 0,
    };

  const accounts = given.accounts.filter(isUsableAccount);
  const hasLostItsAccount = ({ type, accountId, enabled, status }: DestinationRecord) =>
    type !== 'rtmp' &&
    Boolean(accountId) &&
    !accounts.some((account) => account.accountId === accountId) &&
    (enabled || status !== 'Offline');
  return {
    ...unchanged,
    authInvalid: false,
    accounts,
    destinations: destinations.map((destination) =>
      hasLostItsAccount(destination) ? { ...destination, enabled: false, status: 'Offline' } : destination,
    ),
    deselectedDestinationIds: destinations.filter(hasLostItsAccount).map(({ id }) => id),
  };
};

export const platformAccountDisplayName = (
  account: Partial<ConnectedPlatformAccount>,
  entry: Partial<PlatformDestination>,
): string => firstPresent(account.displayName, account.accountName, account.username, entry.destinationName);

export const isPlatformDestinationMatch = (
  destination: DestinationRecord,
  account: Pick<ConnectedPlatformAccount, 'platform'>,
  entry: Pick<PlatformDestination, 'destinationId'>,
): boolean =>
  destination.type === 'platform' &&
  destination.platform === account.platform &&
  trimmed(destination.externalId) === trimmed(entry.destinationId);

const described = (account: ConnectedPlatformAccount, entry: PlatformDestination) => {
  const destinationName = firstPresent(entry.destinationName, entry.serviceName, entry.userNames, entry.destinationId);
  return {
    accountName: platformAccountDisplayName(account, entry),
    accountId: account.accountId,
    destinationName,
    serviceName: entry.serviceName || destinationName,
    userNames: entry.userNames || destinationName,
    accountPictureURL: account.pictureURL,
    destinationPictureURL: entry.pictureURL,
    destinationType: entry.destinationType,
  };
};

/** Makes the record of a destination that an account offers. It is selected. */
export const destinationOf = (
  account: ConnectedPlatformAccount,
  entry: PlatformDestination,
  id: string,
): DestinationRecord => {
  const known = described(account, entry);
  return {
    id,
    name: `${platformLabel(account.platform)} - ${known.destinationName}`,
    type: 'platform',
    platform: account.platform,
    ...known,
    externalId: String(entry.destinationId),
    enabled: true,
    status: 'Ready',
  };
};

/** Gives back the same object if nothing is new, so that it is not drawn again. */
const selectedOnServer = (destination: DestinationRecord, known: ReturnType<typeof described>): DestinationRecord => {
  const names = Object.keys(known) as (keyof typeof known)[];
  const missing = names.filter((name) => !destination[name] && known[name]);
  const status = destination.status === 'VERO' ? 'VERO' : 'Ready';
  if (missing.length === 0 && destination.enabled && destination.status === status) return destination;
  return {
    ...destination,
    ...Object.fromEntries(missing.map((name) => [name, known[name]])),
    enabled: true,
    status,
  };
};

const mergeOne = (
  destinations: DestinationRecord[],
  account: ConnectedPlatformAccount,
  entry: PlatformDestination,
): DestinationRecord[] => {
  const match = destinations.find((destination) => isPlatformDestinationMatch(destination, account, entry));
  const replaced = (next: DestinationRecord) =>
    next === match ? destinations : destinations.map((destination) => (destination === match ? next : destination));
  if (entry.isSelected === false) return match?.enabled ? replaced({ ...match, enabled: false }) : destinations;

  if (match) return replaced(selectedOnServer(match, described(account, entry)));
  const id = `server-selected:${account.platform}:${account.accountId}:${entry.destinationId}`;
  return [...destinations, destinationOf(account, entry, id)];
};

/** Applies what the operator has selected on another device. Gives back the same list if nothing changes. */
export const mergeServerSelectedDestinations = (
  destinations: DestinationRecord[],
  accounts: readonly ConnectedPlatformAccount[],
): DestinationRecord[] =>
  accounts
    .filter(({ platform }) => isApiPlatform(platform))
    .flatMap((account) => account.destinations.map((entry) => ({ account, entry })))
    .filter(({ entry }) => typeof entry.isSelected === 'boolean' && trimmed(entry.destinationId))
    .reduce((merged, { account, entry }) => mergeOne(merged, account, entry), destinations);
