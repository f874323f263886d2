/*
 * Turns the destinations inside an account record into entries of one shape. Each known field is
 * read in a fixed order, and every record found there becomes an entry with two priorities: one
 * for its type, one for its selection. Entries with the same id are then merged pair by pair, so
 * that a reliable type from one field can be combined with a clear selection from another. The
 * merge functions are exported and work on any entries that carry these priorities.
 */
import type { DestinationType, PlatformDestination } from '../../bridge/broadcast/platforms';
import { type Fields, isRecord, valueAt } from '../../bridge/reading';
import { textOfFields } from './accountCandidates';
import { bestDisplayText, firstImageValue, normalizedUsername } from './readableText';

/**
 * A destination, with priorities that say how reliable its type and selection are. When two answers differ, the higher
 * priority wins.
 */
export type FoundDestination = { entry: PlatformDestination; typePriority: number; selectionPriority: number };

/**
 * The type is what the field name alone suggests about its records. It is missing where the name
 * says nothing, as with items.
 */
type Bucket = { fields: readonly string[]; type?: DestinationType };

/**
 * The order matters: it decides the order of the resulting list, and which entry counts as the
 * previous one in a merge.
 */
const DESTINATION_BUCKETS: readonly Bucket[] = [
  { fields: ['channels', 'channel'], type: 'channel' },
  { fields: ['pages', 'page'], type: 'page' },
  { fields: ['profiles', 'profile'], type: 'profile' },
  { fields: ['organizations', 'organization', 'businesses', 'business'], type: 'organization' },
  { fields: ['events', 'event'], type: 'event' },
  { fields: ['customDestinations', 'groups', 'group'], type: 'custom' },
  {
    fields: [
      'destinations',
      'destination',
      'accountDestinations',
      'selectedDestinations',
      'externalDestinations',
      'items',
    ],
  },
];

/**
 * Words are compared in lower case without spaces, hyphens and underscores, so entries here must
 * be written that way. The list for group is empty because the word group means custom, except on
 * Telegram, which resolveDestinationType handles first.
 */
const TYPE_WORDS: Record<DestinationType, readonly string[]> = {
  profile: ['profile', 'profiles', 'member', 'person', 'personal'],
  page: ['page', 'pages'],
  organization: [
    'organization',
    'organizations',
    'organisation',
    'organisations',
    'business',
    'businesses',
    'company',
    'companies',
  ],
  channel: ['channel', 'channels', 'broadcaster', 'brandaccount'],
  event: ['event', 'events'],
  custom: ['custom', 'rtmp', 'customrtmp', 'group', 'groups'],
  group: [],
};

const ID_FIELDS = [
  'destinationId',
  'destination_id',
  'id',
  '_id',
  'externalId',
  'external_id',
  'channelId',
  'channel_id',
  'pageId',
  'page_id',
  'organizationId',
  'organization_id',
  'profileId',
  'profile_id',
  'eventId',
  'event_id',
  'userId',
  'user_id',
  'login',
  'name',
];
const NAME_FIELDS = [
  'destinationName',
  'serviceName',
  'displayName',
  'display_name',
  'userName',
  'username',
  'userNames',
  'login',
  'broadcaster_login',
  'channelName',
  'name',
  'title',
];
export const USERNAME_FIELDS = [
  'username',
  'userName',
  'userNames',
  'login',
  'broadcaster_login',
  'handle',
  'screenName',
  'screen_name',
];
const PICTURE_FIELDS = [
  'pictureURL',
  'pictureUrl',
  'picture',
  'picture_url',
  'destinationPictureURL',
  'destinationPictureUrl',
  'profileImageUrl',
  'profile_image_url',
  'profilePictureUrl',
  'profile_picture_url',
  'avatar',
  'avatarUrl',
  'avatar_url',
  'thumbnailUrl',
  'thumbnail_url',
  'thumbnail',
  'thumbnails',
  'image',
  'images',
  'logoUrl',
  'logo_url',
  'snippet.thumbnails',
];

export const valuesOf = (record: Fields, paths: readonly string[]): unknown[] =>
  paths.map((path) => valueAt(record, path));

/**
 * Lists may be nested to any depth. Whatever is not a record, such as a bare id, is dropped.
 */
const recordsIn = (value: unknown): Fields[] => {
  if (Array.isArray(value)) return value.flat(Number.POSITIVE_INFINITY).filter(isRecord);
  return isRecord(value) ? [value] : [];
};

/**
 * Both 'Brand Account' and 'brand_account' become 'brandaccount' and give channel. An unknown or
 * empty word gives undefined.
 */
const explicitType = (given: string): DestinationType | undefined => {
  const word = given.toLowerCase().replace(/[\s_-]/g, '');
  return (Object.keys(TYPE_WORDS) as DestinationType[]).find((type) => TYPE_WORDS[type].includes(word));
};

/**
 * Priorities run from 4, a specific type stated by the record, through 3, the field it was found
 * in, and 2, custom from either of them, down to 1, a guess from the platform.
 */
const resolveDestinationType = (
  platform: string,
  record: Fields,
  inferred: DestinationType | undefined,
): { type: DestinationType; priority: number } => {
  const given = textOfFields(record, ['destinationType', 'type']);
  if (platform === 'telegram' && /^groups?$/i.test(given)) return { type: 'group', priority: 4 };
  const explicit = explicitType(given);
  // A stated custom is too vague to override the field: a record with type 'custom' in pages
  // becomes a page with priority 3.
  if (explicit && explicit !== 'custom') return { type: explicit, priority: 4 };
  if (inferred && inferred !== 'custom') return { type: inferred, priority: 3 };
  if (explicit || inferred) return { type: 'custom', priority: 2 };
  return { type: ['youtube', 'twitch'].includes(platform) ? 'channel' : 'custom', priority: 1 };
};

const SELECTED = ['true', 'selected', 'enabled'];
const DESELECTED = ['false', 'unselected', 'deselected', 'disabled'];

/**
 * The first value that can be understood decides, and others are passed over: { isSelected:
 * 'unknown', selected: false } gives false. Undefined means that the record says nothing, which is
 * not the same as deselected.
 */
const selectionFlag = (record: Fields): boolean | undefined => {
  for (const value of valuesOf(record, ['isSelected', 'selected', 'desiredState', 'selectionState'])) {
    if (typeof value === 'boolean') return value;
    const word = typeof value === 'string' ? value.trim().toLowerCase() : '';
    if (SELECTED.includes(word)) return true;
    if (DESELECTED.includes(word)) return false;
  }
  return undefined;
};

type Account = { accountId: string; accountName: string; platform: string };

const readDestination = (
  account: Account,
  record: Fields,
  field: string,
  inferred: DestinationType | undefined,
): FoundDestination => {
  // Records without any id of their own take the account's id. Several of them in one account
  // therefore merge into a single destination.
  const destinationId = textOfFields(record, ID_FIELDS) || account.accountId;
  const destinationName = bestDisplayText(...valuesOf(record, NAME_FIELDS), account.accountName, destinationId);
  const { type, priority } = resolveDestinationType(account.platform, record, inferred);
  const selection = selectionFlag(record);
  // Being listed in selectedDestinations counts as selected, but only if the record does not say
  // otherwise. Such an implied selection gets priority 1, an explicit flag 2, and no information
  // 0.
  const isSelected = selection ?? (field === 'selectedDestinations' ? true : undefined);
  // An unknown selection leaves isSelected out altogether. Streaming counts as allowed unless the
  // record holds exactly false.
  return {
    typePriority: priority,
    selectionPriority: selection !== undefined ? 2 : isSelected ? 1 : 0,
    entry: {
      destinationId,
      destinationName,
      serviceName: destinationName,
      userNames: normalizedUsername(...valuesOf(record, USERNAME_FIELDS)) || destinationName,
      destinationType: type,
      pictureURL: firstImageValue(...valuesOf(record, PICTURE_FIELDS)),
      ...(isSelected !== undefined && { isSelected }),
      isAllowedStream: record.isAllowedStream !== false,
      missingScopes: Array.isArray(record.missingScopes) ? record.missingScopes.map(String) : [],
    },
  };
};

/**
 * Suppose a YouTube channel appears in channels and again, without type or flag, in
 * selectedDestinations. The type priorities are 3 and 1, the selection priorities 0 and 1, so the
 * result keeps the first entry's details and becomes selected.
 */
export const mergeNormalizedDestination = (previous: FoundDestination, next: FoundDestination): FoundDestination => {
  // On equal type priority the previous entry stays primary. The secondary one only fills in texts
  // that are empty.
  const [primary, secondary] =
    next.typePriority > previous.typePriority ? [next.entry, previous.entry] : [previous.entry, next.entry];
  // Here a tie goes to the next entry, unlike above: of two explicit flags the later one counts.
  const { isSelected } = next.selectionPriority >= previous.selectionPriority ? next.entry : previous.entry;
  // The primary entry's own selection is taken out, because selection is decided separately and
  // must not slip in with the other fields.
  const { isSelected: _decided, ...known } = primary;
  // The scopes of both entries are united, without blanks and repeats. Streaming, in contrast,
  // needs the consent of both, so a single false is enough to forbid it.
  const scopes = [...previous.entry.missingScopes, ...next.entry.missingScopes].map((scope) => scope.trim());
  return {
    typePriority: Math.max(previous.typePriority, next.typePriority),
    selectionPriority: Math.max(previous.selectionPriority, next.selectionPriority),
    entry: {
      ...known,
      destinationId: previous.entry.destinationId,
      destinationName: primary.destinationName || secondary.destinationName,
      serviceName: primary.serviceName || secondary.serviceName,
      userNames: primary.userNames || secondary.userNames,
      pictureURL: primary.pictureURL || secondary.pictureURL,
      ...(isSelected !== undefined && { isSelected }),
      isAllowedStream: previous.entry.isAllowedStream && next.entry.isAllowedStream,
      missingScopes: [...new Set(scopes.filter(Boolean))],
    },
  };
};

/** Merges duplicates. The destinations stay in the order in which they first appeared. */
export const mergeDestinations = (found: Iterable<FoundDestination>): FoundDestination[] => {
  const merged = new Map<string, FoundDestination>();
  for (const next of found) {
    const { destinationId } = next.entry;
    const previous = merged.get(destinationId);
    // Setting an existing key again keeps its place in the Map, and this preserves the order of
    // first appearance.
    merged.set(destinationId, previous ? mergeNormalizedDestination(previous, next) : next);
  }
  return [...merged.values()];
};

export const readDestinations = (account: Account, record: Fields): FoundDestination[] =>
  mergeDestinations(
    DESTINATION_BUCKETS.flatMap(({ fields, type }) =>
      fields.flatMap((field) =>
        recordsIn(record[field]).map((candidate) => readDestination(account, candidate, field, type)),
      ),
    ),
  );
