import type { ConnectedPlatformAccount, PlatformDestination } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { firstPresent } from '../records/texts';

const CHANNEL_PLATFORMS = ['youtube', 'twitch', 'kick'];

export type Offer = { account: ConnectedPlatformAccount; entry: PlatformDestination; isAccountItself: boolean };

/** Some platforms list no destinations. Then the account itself is the only one. */
const accountItself = (account: ConnectedPlatformAccount): PlatformDestination => {
  const name = firstPresent(account.displayName, account.accountName, account.username);
  return {
    destinationId: account.accountId,
    destinationName: name,
    serviceName: name,
    userNames: name,
    destinationType: CHANNEL_PLATFORMS.includes(account.platform) ? 'channel' : 'profile',
    pictureURL: account.pictureURL,
    isAllowedStream: true,
    missingScopes: [],
  };
};

/** Everything to which an account can broadcast. */
export const offersOf = (account: ConnectedPlatformAccount): Offer[] => {
  if (account.destinations.length > 0)
    return account.destinations.map((entry) => ({ account, entry, isAccountItself: false }));
  return account.platform === 'telegram' ? [] : [{ account, entry: accountItself(account), isAccountItself: true }];
};

/** All offers, by the id that stays the same from launch to launch. */
export const offersById = (accounts: readonly ConnectedPlatformAccount[]): Map<string, Offer> => {
  const offers = new Map<string, Offer>();
  for (const offer of accounts.flatMap(offersOf)) {
    const id = `${offer.account.platform}:${trimmed(offer.entry.destinationId)}`;
    if (!offers.has(id)) offers.set(id, offer);
  }
  return offers;
};
