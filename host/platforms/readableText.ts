/*
 * Finds the first usable name or picture in values that may be texts, numbers, lists or nested
 * records. A single generator, `textsIn`, walks through the values in order, and the exported
 * functions differ in the fields they look at and the texts they accept. The order of arguments
 * and of fields is therefore the order of preference. If nothing fits, the result is an empty
 * text.
 */
import { isRecord, valueAt } from '../../bridge/reading';

/** Reads names and pictures from servers, which send them as texts, lists or records of several kinds. */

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
  'email',
];
/**
 * A name with dots is a path into nested records. The sizes are ordered so that `high` is
 * preferred to `medium` and `default`.
 */
const IMAGE_FIELDS = [
  'url',
  'secure_url',
  'uri',
  'href',
  'src',
  'pictureURL',
  'pictureUrl',
  'profileImageUrl',
  'profile_image_url',
  'avatarUrl',
  'avatar_url',
  'thumbnailUrl',
  'thumbnail_url',
  'high.url',
  'medium.url',
  'default.url',
  'data.url',
  'data.picture.data.url',
];
/** The maximum depth at which answers are searched. */
const DEEPEST = 7;

/**
 * Yields texts one at a time, so a caller that returns at the first match stops the search there.
 * Lists and records both add a level, and the depth limit also ends the walk through a record that
 * contains itself.
 */
function* textsIn(value: unknown, fields: readonly string[], depth = 0): Generator<string> {
  if (value === undefined || value === null || depth > DEEPEST) return;
  if (Array.isArray(value)) for (const item of value) yield* textsIn(item, fields, depth + 1);
  else if (isRecord(value)) for (const field of fields) yield* textsIn(valueAt(value, field), fields, depth + 1);
  else {
    // Numbers and booleans become text as well, so 42 yields '42'. The words 'undefined' and
    // 'null' are dropped, because they are usually missing values that were turned into text
    // earlier.
    const text = String(value).trim();
    if (text && text !== 'undefined' && text !== 'null') yield text;
  }
}

/**
 * Keeps a record's `channelName` from being taken as a username. Display names may still use it.
 */
const NAMES_WITHOUT_CHANNEL = NAME_FIELDS.filter((field) => field !== 'channelName');

/**
 * Takes the first text of any kind, even one that looks like an internal id.
 */
export const firstTextValue = (...values: unknown[]): string => {
  for (const text of textsIn(values, NAMES_WITHOUT_CHANNEL)) return text;
  return '';
};

/** True for a platform's internal id, which must not be shown as a name. */
export const looksLikeServiceId = (text: string): boolean => /^\d{5,}$/.test(text) || /^[\da-f]{18,}$/i.test(text);

/**
 * Prefers a readable text to an earlier id: '123456789' followed by 'Pier' gives 'Pier'. If there
 * are only ids, the first of them is returned, so the result is empty only when there is no text
 * at all.
 */
export const bestDisplayText = (...values: unknown[]): string => {
  let first = '';
  for (const text of textsIn(values, NAME_FIELDS)) {
    if (!looksLikeServiceId(text)) return text;
    first ||= text;
  }
  return first;
};

/**
 * Stricter than `bestDisplayText`: if only ids are found, the result is empty, so that the caller
 * can fall back to another name.
 */
export const readableIdentity = (...values: unknown[]): string => {
  const text = bestDisplayText(...values);
  return looksLikeServiceId(text) ? '' : text;
};

export const normalizedUsername = (...values: unknown[]): string => {
  const name = firstTextValue(...values)
    .replace(/^@+/, '')
    .trim();
  return looksLikeServiceId(name) || /[\s@]/.test(name) ? '' : name;
};

export const firstImageValue = (...values: unknown[]): string => {
  // Only web addresses and embedded images count. Anything else, such as a relative path, is
  // passed over and the search goes on.
  for (const text of textsIn(values, IMAGE_FIELDS)) if (/^(https?:\/\/|data:image\/)/i.test(text)) return text;
  return '';
};
