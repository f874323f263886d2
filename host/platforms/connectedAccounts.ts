/*
 * Turns a service answer of unknown shape into a uniform list of accounts with their destinations.
 * Candidate records are found first, then each is read into an account, or dropped if its platform
 * is unknown. Records with the same platform and account id are merged in a map, because one
 * answer may mention an account in several places. Platforms that are flagged as connected but
 * have no account get a placeholder at the end, so this step has to come after the merging.
 */
import type { ConnectedPlatformAccount } from '../../bridge/broadcast/platforms';
import { isDestinationPlatform } from '../../bridge/broadcast/platformTable';
import type { Fields } from '../../bridge/reading';
import {
  explicitPlatformOf,
  findAccountCandidates,
  normalizeConnectedPlatformFlags,
  textOfFields,
} from './accountCandidates';
import {
  type FoundDestination,
  mergeDestinations,
  readDestinations,
  USERNAME_FIELDS,
  valuesOf,
} from './accountDestinations';
import { normalizePlatformKey, normalizePlatformName } from './platformKeys';
import { firstImageValue, normalizedUsername, readableIdentity } from './readableText';

/**
 * A handle can serve as an id too: `{ platform: 'twitch', login: 'harbournights' }` gets the
 * account id `harbournights`.
 */
const ID_FIELDS = [
  'accountId',
  'accountID',
  'account_id',
  'socialAccountId',
  'social_account_id',
  'userAccountId',
  'user_account_id',
  '_id',
  'id',
  'userId',
  'user_id',
  'channelId',
  'channel_id',
  'pageId',
  'page_id',
  'organizationId',
  'organization_id',
  'profileId',
  'profile_id',
  'broadcasterId',
  'broadcaster_id',
  'openId',
  'open_id',
  'login',
  'username',
  'userName',
];
const DISPLAY_NAME_FIELDS = [
  'displayName',
  'display_name',
  'name',
  'title',
  'accountName',
  'destinationName',
  'serviceName',
  'channelName',
];
/**
 * These go beyond real email fields, so the `email` of an account may hold a login or a name.
 * Don't rely on it being an address.
 */
const EMAIL_FIELDS = ['email', 'userName', 'username', 'userNames', 'login', 'name'];
/**
 * Some of these hold a list or a record of sizes instead of an address. `firstImageValue` searches
 * those for the first usable one.
 */
const PICTURE_FIELDS = [
  'pictureURL',
  'pictureUrl',
  'picture',
  'picture_url',
  'profileImageUrl',
  'profile_image_url',
  'profilePictureUrl',
  'profile_picture_url',
  'avatar',
  'avatarUrl',
  'avatar_url',
  'thumbnailUrl',
  'thumbnail_url',
  'image',
  'images',
  'snippet.thumbnails',
  'brandingSettings.image',
];

/**
 * Destinations stay in their unfinished form until all records are merged. `normalizeAccounts`
 * then keeps only the `entry` of each.
 */
type FoundAccount = { account: Omit<ConnectedPlatformAccount, 'destinations'>; destinations: FoundDestination[] };

/**
 * Returns a list of one account or none, so that `flatMap` can drop records whose platform is not
 * a known destination.
 */
const readAccount = (record: Fields, index: number): FoundAccount[] => {
  const platform = normalizePlatformKey(explicitPlatformOf(record));
  if (!isDestinationPlatform(platform)) return [];
  // Without an id, the position among the candidates makes one up: a Kick record at position 0
  // becomes `kick-0`. Two such records have different positions, so they are never merged.
  const accountId = textOfFields(record, ID_FIELDS) || `${platform}-${index}`;
  const username = normalizedUsername(...valuesOf(record, USERNAME_FIELDS));
  // The email is the last resort for a name. If every text looks like an internal id, the display
  // name stays empty.
  const displayName = readableIdentity(...valuesOf(record, DISPLAY_NAME_FIELDS), username, record.email);
  const accountName = displayName || username;
  const account = {
    accountId,
    platform,
    email: textOfFields(record, EMAIL_FIELDS),
    accountName,
    displayName,
    username,
    pictureURL: firstImageValue(...valuesOf(record, PICTURE_FIELDS)),
    ...healthOf(record),
  };
  // The account's name goes along so that a destination without a readable name of its own can be
  // called after the account.
  return [{ account, destinations: readDestinations({ accountId, accountName, platform }, record) }];
};

/** The service also lists accounts that their platform no longer accepts, and marks them. */
const healthOf = ({ isValid, revoked, needsReauth }: Fields) => ({
  ...(isValid === false && { isValid }),
  ...(revoked === true && { revoked }),
  ...(needsReauth === true && { needsReauth }),
});

/**
 * The earlier record wins, and the later one fills its gaps. A plain spread would let an empty
 * text in `base` hide a real value in `next`, so these five fields are chosen with `||`: a `base`
 * email of '' and a `next` email of 'mara' give 'mara'. Marks such as `revoked` survive from
 * either record, because `healthOf` leaves them out when they are not set.
 */
const mergeAccounts = (base: FoundAccount, next: FoundAccount): FoundAccount => {
  const fill = (['pictureURL', 'accountName', 'displayName', 'username', 'email'] as const).map((field) => [
    field,
    base.account[field] || next.account[field],
  ]);
  return {
    account: { ...next.account, ...base.account, ...Object.fromEntries(fill) },
    destinations: mergeDestinations([...base.destinations, ...next.destinations]),
  };
};

/**
 * Builds the placeholder for a platform without a readable account. The `:connected` ending shows
 * that the id does not come from the service.
 */
const connectedOnly = (platform: string): ConnectedPlatformAccount => {
  const name = normalizePlatformName(platform);
  return {
    accountId: `${platform}:connected`,
    platform,
    email: '',
    accountName: name,
    displayName: name,
    username: '',
    pictureURL: '',
    destinations: [],
  };
};

/** Reads the accounts from an answer of any known shape. */
export const normalizeAccounts = (data: unknown): ConnectedPlatformAccount[] => {
  const merged = new Map<string, FoundAccount>();
  const found = findAccountCandidates(data).flatMap(({ record }, index) => readAccount(record, index));
  for (const next of found) {
    const key = `${next.account.platform}:${next.account.accountId}`;
    const base = merged.get(key);
    // Setting an existing key keeps its place in the map, so accounts are listed in the order in
    // which they were first found.
    merged.set(key, base ? mergeAccounts(base, next) : next);
  }
  const accounts = [...merged.values()].map(({ account, destinations }) => ({
    ...account,
    destinations: destinations.map(({ entry }) => entry),
  }));
  // Compares platforms only: one real account is enough to suppress the placeholder.
  const isMissing = (platform: string) => !accounts.some((account) => account.platform === platform);
  return [...accounts, ...[...normalizeConnectedPlatformFlags(data)].filter(isMissing).map(connectedOnly)];
};
