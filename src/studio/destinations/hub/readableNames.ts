/*
 * Picks names, handles and pictures for connected accounts that a person can recognise. Each
 * helper tries its sources in a fixed order and takes the first usable one, and readableNameOr
 * turns blank or id-like text into a fallback so that the search moves on.
 */
import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { firstPresent, looksLikeId } from '../records/texts';

export const readableNameOr = (text: string | undefined, fallback: string): string =>
  trimmed(text) && !looksLikeId(trimmed(text)) ? trimmed(text) : fallback;

type Account = Partial<ConnectedPlatformAccount>;

/** The destination that stands for the account itself. */
const ownDestination = ({ destinations = [] }: Account) =>
  destinations.find(({ destinationType }) => destinationType === 'profile' || destinationType === 'channel');

export const accountDisplayName = (
  account: Account,
  platformName: string,
  otherwise = `${platformName} account`,
): string => {
  const own = ownDestination(account);
  // The order is the preference: the account's own names first, then its profile or channel, and
  // the e-mail address last. Unusable entries become empty strings, which the search below skips.
  const candidates = [
    account.displayName,
    account.accountName,
    own?.destinationName,
    account.username,
    account.email,
  ].map((name) => readableNameOr(name, ''));
  // An id can pass as readable text, so names equal to the account's or its own destination's id
  // are skipped too.
  const name = candidates.find((text) => text && text !== account.accountId && text !== own?.destinationId);
  return name ?? otherwise;
};

export const accountHandle = (account: Account): string => {
  const profile = account.destinations?.find(({ destinationType }) => destinationType === 'profile');
  const handle = [account.username, profile?.userNames, account.accountName]
    .map((name) => readableNameOr(name, '').replace(/^@+/, ''))
    .find((text) => text && text !== account.accountId && !/[@\s]/.test(text));
  return handle ? `@${handle}` : '';
};

export const accountSubtitle = (account: Account, platformName: string): string =>
  accountHandle(account) || readableNameOr(account.email, `Connected ${platformName} account`);

export const accountPicture = (account: Account): string =>
  firstPresent(account.pictureURL, ownDestination(account)?.pictureURL, account.destinations?.[0]?.pictureURL);
