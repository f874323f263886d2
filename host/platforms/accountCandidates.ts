/*
 * Searches answers of unknown shape for connected accounts, without relying on one fixed layout.
 * One walk yields records that carry a destination platform together with an identity or
 * destinations; findAccountCandidates runs it over the whole answer and over the usual places in
 * it, and drops repeats. A second walk collects only the platforms that are marked as connected,
 * for answers without account details. Both pass a platform down from parent to child and stop at
 * the same depth. Nothing is kept between calls.
 */
import { isDestinationPlatform } from '../../bridge/broadcast/platformTable';
import { type Fields, isRecord, valueAt } from '../../bridge/reading';
import { normalizePlatformKey } from './platformKeys';
import { firstTextValue } from './readableText';

/** Finds the records of connected accounts anywhere in an answer of the user API. */

const DEEPEST = 7;

const PLATFORM_FIELDS = ['platform', 'platformName', 'platformType', 'provider', 'service', 'network'];
const DESTINATION_FIELDS = [
  'destinations',
  'destination',
  'accountDestinations',
  'selectedDestinations',
  'customDestinations',
  'externalDestinations',
  'channels',
  'pages',
  'profiles',
  'organizations',
  'businesses',
  'groups',
  'events',
  'items',
];
const IDENTITY_FIELDS = [
  'accountId',
  'accountID',
  'account_id',
  'socialAccountId',
  'social_account_id',
  'userAccountId',
  'user_account_id',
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
  'email',
  'login',
  'username',
  'userName',
  'displayName',
  'display_name',
  'accountName',
  'name',
];

const LISTS = ['accounts', 'userAccounts', 'platformAccounts', 'connectedAccounts', 'socialAccounts'];
const ROOTS = [
  'data',
  'user',
  'data.user',
  ...LISTS,
  'streamingAccounts',
  ...[...LISTS, 'streamingAccounts'].map((name) => `data.${name}`),
  ...LISTS.map((name) => `user.${name}`),
  ...LISTS.map((name) => `data.user.${name}`),
  'data.items',
  'data.results',
];

export const textOfFields = (record: Fields, names: readonly string[]): string =>
  firstTextValue(...names.map((name) => valueAt(record, name)));

export const explicitPlatformOf = (record: Fields): string => textOfFields(record, PLATFORM_FIELDS);

/**
 * An empty list does not count, but a single record does, whatever it contains.
 */
const hasDestinations = (record: Fields): boolean =>
  DESTINATION_FIELDS.some((name) => {
    const value = record[name];
    return Array.isArray(value) ? value.length > 0 : isRecord(value);
  });

export type AccountCandidate = { source: Fields; record: Fields; platform: string };

/**
 * Walks depth first and yields a parent before the accounts inside it. In { youtube: { accounts:
 * [{ accountId: 'a1' }] } } the key youtube is handed down through the list, so the innermost
 * record, at depth 3, becomes a youtube account although it names no platform itself.
 */
export function* collectPlatformAccountCandidates(
  value: unknown,
  inheritedPlatform = '',
  depth = 0,
): Generator<AccountCandidate> {
  // Lists use up a level, too. Depths 0 to 7 are examined, which also ends the walk in data that
  // contains itself.
  if (!value || depth > DEEPEST) return;
  if (Array.isArray(value)) {
    for (const item of value) yield* collectPlatformAccountCandidates(item, inheritedPlatform, depth + 1);
    return;
  }
  if (!isRecord(value)) return;

  // A platform named by the record itself wins over the one handed down.
  const platform = normalizePlatformKey(explicitPlatformOf(value) || inheritedPlatform);
  const isAccount =
    isDestinationPlatform(platform) && (textOfFields(value, IDENTITY_FIELDS) !== '' || hasDestinations(value));
  // The record is a fresh copy on every visit. The source stays the original object, so that
  // repeats can be recognised by identity.
  if (isAccount) yield { source: value, record: { ...value, platform }, platform };

  for (const [name, inner] of Object.entries(value)) {
    // These records are destinations of the account just found. A channel with a channelId would
    // otherwise inherit the platform and be yielded as an account of its own.
    if (isAccount && DESTINATION_FIELDS.includes(name)) continue;
    const named = normalizePlatformKey(name);
    const handedDown = isDestinationPlatform(named) ? named : platform || inheritedPlatform;
    yield* collectPlatformAccountCandidates(inner, handedDown, depth + 1);
  }
}

/** Returns the records in the order in which they are found. A record that appears in several places counts once. */
export const findAccountCandidates = (data: unknown): AccountCandidate[] => {
  // Keyed by the object itself, not by its content: two equal but separate records both stay. One
  // object may also count once for each platform under which it is found.
  const found = new Map<Fields, Set<string>>();
  const candidates: AccountCandidate[] = [];
  // The whole answer comes first, so its order decides. Each further root starts again at depth 0,
  // so a list at data.user.accounts can be searched three levels deeper than from the top.
  for (const root of [data, ...ROOTS.map((path) => valueAt(data, path))])
    for (const candidate of collectPlatformAccountCandidates(root)) {
      const platforms = found.get(candidate.source) ?? new Set();
      if (platforms.has(candidate.platform)) continue;
      found.set(candidate.source, platforms.add(candidate.platform));
      candidates.push(candidate);
    }
  return candidates;
};

/** An account without connections has an empty list. An answer without any list is about something else. */
export const holdsAccountList = (data: unknown): boolean =>
  [data, ...ROOTS.map((path) => valueAt(data, path))].some(Array.isArray);

const CONNECTION_FIELDS = [
  'connectedPlatforms',
  'platformConnections',
  'platformStatuses',
  'connected',
  'connections',
  'socialConnections',
  'streamingPlatforms',
];
const isConnectedValue = (value: unknown): boolean =>
  value === true || (typeof value === 'string' && value.toLowerCase() === 'connected');

/** Older answers only say that a platform is connected, but not with which account. */
export const normalizeConnectedPlatformFlags = (data: unknown): Set<string> => {
  const flagged = new Set<string>();
  const flag = (key: string) => {
    if (isDestinationPlatform(key)) flagged.add(key);
  };
  // The hint is the nearest platform or connection field above the value. It may be no platform at
  // all; flag then ignores it.
  const walk = (value: unknown, hint: string, depth: number): void => {
    if (!value || depth > DEEPEST) return;
    if (Array.isArray(value)) {
      for (const item of value) walk(item, hint, depth + 1);
      return;
    }
    if (!isRecord(value)) {
      if (isConnectedValue(value)) flag(normalizePlatformKey(hint));
      return;
    }
    const platform = normalizePlatformKey(
      textOfFields(value, ['platform', 'platformName', 'provider', 'service', 'network']) || hint,
    );
    const status = textOfFields(value, ['status', 'state', 'connectionStatus', 'connected']).toLowerCase();
    // For example, { platform: 'twitch', status: 'Active' } flags twitch, because the status is
    // compared in lower case.
    if (value.connected === true || value.isConnected === true || ['connected', 'active'].includes(status))
      flag(platform);
    for (const [name, inner] of Object.entries(value)) {
      const named = normalizePlatformKey(name);
      if (isDestinationPlatform(named)) {
        // Covers the short form, such as { connections: { twitch: true } }, where the key is the
        // platform and the value its state.
        if (isConnectedValue(inner)) flag(named);
        walk(inner, named, depth + 1);
      } else walk(inner, CONNECTION_FIELDS.includes(name) ? name : platform || hint, depth + 1);
    }
  };
  walk(data, '', 0);
  return flagged;
};
