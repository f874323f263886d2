/*
 * Turns what connected accounts offer into entries for the destination dialog, and sorts entries
 * into labelled groups. Each entry joins three things: the offer, the matching destination already
 * in the production, and the item to add if there is none. Names are filtered, so that a bare id
 * is not shown to the user. The functions only read their arguments and keep no state.
 */
import type { ConnectedPlatformAccount, DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { trimmed } from '../../../../bridge/reading';
import { offersOf } from '../accounts/offers';
import type { ChosenDestination } from '../platformDestinations';
import { platformLabel } from '../platforms/catalogue';
import { sameDestinationTarget } from '../records/accounts';
import { firstPresent } from '../records/texts';
import { accountDisplayName, readableNameOr } from './readableNames';

/** One destination that a connected account offers, as the dialog lists it. */
export type DestinationEntry = {
  /**
   * Joins account and destination ids, because two accounts can offer the same destination.
   */
  key: string;
  account: ConnectedPlatformAccount;
  externalId: string;
  name: string;
  type: string;
  picture: string;
  isSelected: boolean;
  isAllowedStream: boolean;
  missingScopes: string[];
  /** The destination that "Add" adds to the production. */
  item: ChosenDestination;
  /**
   * Undefined until the destination has been added; it may also exist and be switched off, so
   * isSelected is a separate field.
   */
  record: DestinationRecord | undefined;
};

/**
 * One missing scope is enough to block an entry, even if streaming to it is allowed.
 */
export const isBlocked = ({ isAllowedStream, missingScopes }: DestinationEntry): boolean =>
  !isAllowedStream || missingScopes.length > 0;

export const listAccountDestinations = (
  platform: string,
  accounts: readonly ConnectedPlatformAccount[],
  destinations: readonly DestinationRecord[],
): DestinationEntry[] => {
  const platformName = platformLabel(platform);
  return accounts.flatMap(offersOf).map(({ account, entry, isAccountItself }) => {
    const { accountId } = account;
    const accountName = accountDisplayName(account, platformName);
    const externalId = trimmed(entry.destinationId);
    // Catches ids that would pass as readable text, such as a name that merely repeats the
    // destination id.
    const isId = (text: string) => text === externalId || text === accountId;
    // Takes the first usable text in this order. With destinationName "9876543210" and empty
    // userNames, both become empty strings and serviceName is tried.
    const ownName = [entry.destinationName, entry.userNames, entry.serviceName]
      .map((text) => readableNameOr(text, ''))
      .find((text) => text && !isId(text));
    // An entry that stands for the account itself takes the account's name, whatever texts it
    // carries. Other entries fall back to it when they have no readable name.
    const name = (!isAccountItself && ownName) || accountName;
    const picture = firstPresent(entry.pictureURL, account.pictureURL);
    // The filtered name is part of the target, so the name must be settled before this search.
    const record = destinations.find(
      (destination) =>
        destination.type === 'platform' &&
        sameDestinationTarget(destination, { platform, accountId, externalId, destinationName: name }),
    );
    return {
      key: `${accountId}:${externalId}`,
      account,
      externalId,
      name,
      type: entry.destinationType,
      picture,
      isSelected: Boolean(record?.enabled),
      isAllowedStream: entry.isAllowedStream,
      missingScopes: entry.missingScopes,
      record,
      item: {
        name,
        destinationName: name,
        destinationType: entry.destinationType,
        serviceName: (!isAccountItself && entry.serviceName) || name,
        userNames: (!isAccountItself && entry.userNames) || name,
        externalId,
        destinationPictureURL: picture,
        accountPictureURL: account.pictureURL,
        accountName,
        accountId,
      },
    };
  });
};

const NOUNS: Record<string, string> = {
  profile: 'profile',
  page: 'page',
  organization: 'organization',
  channel: 'channel',
  event: 'event',
  group: 'group',
  custom: 'destination',
};
const PLATFORM_NOUNS: Record<string, string> = {
  youtube: 'channel',
  twitch: 'channel',
  kick: 'channel',
  facebook: 'Facebook destination',
  telegram: 'group or channel',
};
/**
 * The type decides first, then the platform: "event" on youtube gives "event", while no type gives
 * "channel". "linkedin" has no entry in the second table and reaches the last text.
 */
export const destinationNounFor = (platform: string, type = ''): string =>
  NOUNS[type] ?? PLATFORM_NOUNS[platform] ?? 'LinkedIn destination';

/**
 * The first element is the heading; the others are the types gathered under it.
 */
type Group = readonly [label: string, ...types: string[]];
const GROUPS: Record<string, readonly Group[]> = {
  linkedin: [
    ['Personal profile', 'profile'],
    ['Organizations', 'organization', 'page'],
    ['Events', 'event'],
  ],
  facebook: [
    ['Profiles', 'profile'],
    ['Pages', 'page', 'organization'],
    ['Events', 'event'],
  ],
  telegram: [
    ['Profile (Story)', 'profile'],
    ['Channels', 'channel'],
    ['Groups', 'group'],
  ],
};
/**
 * Serves platforms without groups of their own, such as youtube.
 */
const COMMON_GROUPS: readonly Group[] = [
  ['Channels', 'channel', 'profile'],
  ['Other destinations', 'page', 'organization', 'event', 'custom'],
];

/**
 * Groups keep the platform's order, and entries keep their given order within a group.
 */
export const groupDestinationsByType = <Entry extends { type: string }>(
  platform: string,
  entries: readonly Entry[],
): { label: string; entries: Entry[] }[] => {
  const groups = GROUPS[platform] ?? COMMON_GROUPS;
  const known = groups.flatMap(([, ...types]) => types);
  // Types that no group knows go last, so no entry is lost. The common groups already have an
  // "Other destinations", so on youtube a "page" and a "group" give two groups with that label; it
  // cannot serve as a unique key. Empty groups are dropped.
  return [
    ...groups.map(([label, ...types]) => ({ label, entries: entries.filter(({ type }) => types.includes(type)) })),
    { label: 'Other destinations', entries: entries.filter(({ type }) => !known.includes(type)) },
  ].filter((group) => group.entries.length > 0);
};
