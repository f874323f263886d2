/*
 * Keeps the operator's destinations in line with the accounts, in two separate passes over the
 * list. mergeServerSelectedDestinations applies the selected flags that the server sends, adding,
 * enabling or disabling records. followAccounts looks at which accounts are usable and keeps,
 * moves or parks what is selected. Both build records through destinationOf and described, and
 * both leave a record untouched by returning the same object, which callers can compare by
 * identity.
 */
import type {
  ConnectedPlatformAccount,
  DestinationRecord,
  PlatformDestination,
} from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { isApiPlatform, platformLabel } from '../platforms/catalogue';
import { isUsableAccount } from '../records/accounts';
import { isSelected, stableDestinationId, withoutWaiting } from '../records/selection';
import { firstPresent } from '../records/texts';
import { offersById } from './offers';

export const platformAccountDisplayName = (
  account: Partial<ConnectedPlatformAccount>,
  entry: Partial<PlatformDestination>,
): string => firstPresent(account.displayName, account.accountName, account.username, entry.destinationName);

/**
 * The account id is left out of the comparison on purpose: a page that two accounts offer is one
 * destination, not two. Ids are trimmed on both sides.
 */
export const isPlatformDestinationMatch = (
  destination: DestinationRecord,
  account: Pick<ConnectedPlatformAccount, 'platform'>,
  entry: Pick<PlatformDestination, 'destinationId'>,
): boolean =>
  destination.type === 'platform' &&
  destination.platform === account.platform &&
  trimmed(destination.externalId) === trimmed(entry.destinationId);

const described = (account: ConnectedPlatformAccount, entry: PlatformDestination) => {
  // Takes the first name that is present and ends with the id, so an entry without names can still
  // be told apart.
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
  // Fills only the details that are empty in the record. A detail that it already has stays, even
  // if the account now reports another one.
  const missing = names.filter((name) => !destination[name] && known[name]);
  // VERO must survive a selection made elsewhere. Any other status, such as Offline from a time of
  // waiting, becomes Ready.
  const status = destination.status === 'VERO' ? 'VERO' : 'Ready';
  if (missing.length === 0 && destination.enabled && destination.status === status) return destination;
  return {
    ...destination,
    ...Object.fromEntries(missing.map((name) => [name, known[name]])),
    enabled: true,
    status,
  };
};

/**
 * Applies one flag to the list. Entries are merged in turn, each on the result of the one before,
 * so a second account that offers the same page finds the first one's record and adds no
 * duplicate. If their flags differ, the last one counts.
 */
const mergeOne = (
  destinations: DestinationRecord[],
  account: ConnectedPlatformAccount,
  entry: PlatformDestination,
): DestinationRecord[] => {
  const match = destinations.find((destination) => isPlatformDestinationMatch(destination, account, entry));
  const replaced = (next: DestinationRecord) =>
    next === match ? destinations : destinations.map((destination) => (destination === match ? next : destination));
  // Deselecting also ends the waiting, or the destination would still count as selected and return
  // with its account. A page that is unknown or not selected needs no change.
  if (entry.isSelected === false)
    return match && isSelected(match) ? replaced({ ...withoutWaiting(match), enabled: false }) : destinations;

  if (match) return replaced(selectedOnServer(match, described(account, entry)));
  // Page p1 of the Facebook account f1 gets the id server-selected:facebook:f1:p1. The id stays
  // with the record even if the page later moves to another account.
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

/**
 * Applies a new list of accounts to the selection. What no account offers now waits until one does. A page that several
 * accounts manage moves on to another one when its own is gone.
 */
export const followAccounts = (
  destinations: readonly DestinationRecord[],
  accounts: readonly ConnectedPlatformAccount[],
): DestinationRecord[] => {
  const usable = accounts.filter(isUsableAccount);
  const offers = offersById(usable);
  // Also includes accounts that are not usable now, such as one that needs a new login. They serve
  // only as a source of names and pictures for what waits.
  const ended = offersById(accounts);
  return destinations.map((destination) => {
    // Has to have the same form as the keys of offersById, platform and destination id, or no
    // lookup below finds anything.
    const id = stableDestinationId(destination);
    if (!id || !isSelected(destination)) return destination;
    // The shared map keeps just the first account for each page. If f1 and f2 both offer p1 and
    // the destination belongs to f2, that map alone would move it to f1, so its own account is
    // asked first.
    const own = offersById(usable.filter(({ accountId }) => accountId === destination.accountId)).get(id);
    // Nothing has changed for this one, so the same object goes back. A disabled record that waits
    // goes on and is rebuilt from the offer.
    if (own && destination.enabled) return destination;
    const offer = own ?? offers.get(id);
    if (offer) return { ...destinationOf(offer.account, offer.entry, destination.id), isWaiting: true };
    // With no usable offer, the details come from the account that ended, or from the record
    // itself if the account is gone altogether.
    const last = ended.get(id);
    const known = last ? destinationOf(last.account, last.entry, destination.id) : destination;
    return { ...known, enabled: false, isWaiting: true, status: 'Offline' };
  });
};
