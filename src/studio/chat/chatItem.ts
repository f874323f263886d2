import { valueAt } from '../../../bridge/reading';
import { cutText } from '../../cutText';
import { fnv1aHash } from '../../fnv1aHash';
import type { UnknownRecord } from '../composition';
import type { ChatItem } from '../program';
import { countOf } from './chatEvent';

const LONGEST_TEXT = 2000;

const VALUES = ['value', 'message', 'text', 'comment', 'body', 'reaction', 'emoji'];
const IDS = ['id', '_id', 'commentId', 'messageId'];

const PLATFORMS = [
  'platformName',
  'platform',
  'destinationPlatform',
  'sourcePlatform',
  'provider',
  'service',
  'destination.platform',
  'destination.platformName',
  'author.platform',
  'user.platform',
  'sender.platform',
];
const AUTHOR_NAMES = [
  'profileDisplayName',
  'displayName',
  'userName',
  'username',
  'name',
  'author.displayName',
  'author.name',
  'author.username',
  'user.displayName',
  'user.name',
  'user.username',
  'sender.displayName',
  'sender.name',
  'from.name',
];
const AUTHOR_PICTURES = [
  'profilePhotoUrl',
  'profilePhotoURL',
  'profilePictureUrl',
  'profilePictureURL',
  'profileImageUrl',
  'profileImageURL',
  'pictureURL',
  'pictureUrl',
  'avatar',
  'avatarUrl',
  'avatarURL',
  'thumbnailUrl',
  'photoUrl',
  'senderPhotoUrl',
  'userPictureURL',
  'author.profilePhotoUrl',
  'author.profilePictureUrl',
  'author.profileImageUrl',
  'author.pictureURL',
  'author.pictureUrl',
  'author.avatar',
  'author.avatarUrl',
  'user.profilePhotoUrl',
  'user.profilePictureUrl',
  'user.profileImageUrl',
  'user.pictureURL',
  'user.pictureUrl',
  'user.avatar',
  'user.avatarUrl',
  'sender.profilePhotoUrl',
  'sender.pictureURL',
  'sender.avatar',
  'from.pictureURL',
  'from.avatar',
];

/** The first text that is not blank. A path such as "author.name" leads into an inner record. */
const pickChatField = (entry: UnknownRecord, paths: readonly string[]): string => {
  for (const path of paths) {
    const value = valueAt(entry, path);
    if (typeof value === 'string' && value.trim()) return cutText(value.trim(), LONGEST_TEXT);
  }
  return '';
};

const writtenIn = (entry: UnknownRecord, names: readonly string[]): string => {
  for (const name of names) {
    const value = entry[name];
    const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
    if (text) return cutText(text, LONGEST_TEXT);
  }
  return '';
};

const platformOf = (entry: UnknownRecord): string => {
  const platform = pickChatField(entry, PLATFORMS) || 'varnelo';
  return platform.toLowerCase() === 'telegram' ? 'telegram' : platform;
};

/** Gives nothing for a number that is not a valid date. */
const timeOf = (value: unknown): number | undefined => {
  const time = countOf(value);
  return time === 0 || Number.isNaN(new Date(time).getTime()) ? undefined : time;
};

/** The name of everybody who has given none. */
export const UNNAMED = 'Viewer';

/** Reads a message with its author and platform, under any of the platforms' field names. */
const normalizeChatItem = (entry: UnknownRecord, now: number): ChatItem => {
  const value = writtenIn(entry, VALUES);
  const platformName = platformOf(entry);
  const isCommentByStreamer = entry.isCommentByStreamer === true;
  const profileDisplayName = pickChatField(entry, AUTHOR_NAMES) || (isCommentByStreamer ? '' : UNNAMED);
  const time = timeOf(entry.timestamp);
  // Without an id, time, author and text identify a message that arrives twice. Without a time, nothing can.
  const name = time ? `${time}-${fnv1aHash(`${profileDisplayName}\n${value}`)}` : crypto.randomUUID();
  return {
    ...entry,
    id: writtenIn(entry, IDS) || `${platformName}-${name}`,
    value,
    type: writtenIn(entry, ['type']) || (entry.reaction || entry.emoji ? 'reaction' : 'comment'),
    platformName,
    profileDisplayName,
    profilePhotoUrl: pickChatField(entry, AUTHOR_PICTURES),
    timestamp: time ?? now,
    paidStars: Math.max(0, countOf(entry.paidStars)),
    isCommentByStreamer,
  };
};

/** The items of an event that can be shown, the newest first. */
export const readChatItems = (entries: readonly UnknownRecord[], now: number): ChatItem[] => {
  const unnamed = new Map<string, number>();
  return entries
    .map((entry) => {
      const item = normalizeChatItem(entry, now);
      if (writtenIn(entry, IDS)) return item;
      // Two equal hearts in one event are two hearts.
      const nth = (unnamed.get(item.id) ?? 0) + 1;
      unnamed.set(item.id, nth);
      return nth === 1 ? item : { ...item, id: `${item.id}-${nth}` };
    })
    .filter(({ value, paidStars }) => value !== '' || paidStars > 0)
    .sort((one, other) => other.timestamp - one.timestamp);
};

/** Ids are unique only within one platform. */
export const chatItemKey = ({ platformName, id }: ChatItem): string => `${platformName.toLowerCase()} ${id}`;
