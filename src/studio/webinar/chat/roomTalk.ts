import type {
  MessageReaction,
  RoomReaction,
  WebinarMessage,
  WebinarQuestion,
} from '../../../../bridge/guests/production';
import { mergeMessages } from '../../guests';
import type { ChatItem } from '../../program';

const MOST_MESSAGES = 300;
const LONGEST_EMOJI = 32;
const HOST = 'host';

/** Reactions to a message. */
export const MESSAGE_REACTIONS = {
  thumbs: '👍',
  heart: '❤️',
  laugh: '😂',
  wow: '😮',
  clap: '👏',
  party: '🎉',
};
export type MessageReactionName = keyof typeof MESSAGE_REACTIONS;
const ORDER = Object.keys(MESSAGE_REACTIONS);

export const messageReactionEmoji = (name: string): string => MESSAGE_REACTIONS[name as MessageReactionName] ?? '';

/** The emoji of a reaction to the room, which is one of the names above or an emoji itself. Empty for anything else. */
export const roomReactionEmoji = (name: string): string => {
  if (messageReactionEmoji(name)) return messageReactionEmoji(name);
  const isEmoji = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u.test(name);
  return isEmoji && name.length <= LONGEST_EMOJI ? name : '';
};

/** In the order in which guests see them. */
const ROOM_REACTIONS = {
  clap: 'Applause',
  heart: 'Love',
  laugh: 'Laugh',
  wow: 'Wow',
  party: 'Celebrate',
  thumbs: 'Thumbs up',
};
/** The reactions of the room: first the usual ones, even if nobody has sent them, then others by their count. */
export const roomReactionRows = (counts: Readonly<Record<string, number>>) => [
  ...Object.entries(ROOM_REACTIONS).map(([name, label]) => ({
    name,
    label,
    emoji: roomReactionEmoji(name),
    count: counts[name] ?? 0,
  })),
  ...Object.entries(counts)
    .filter(([name, count]) => count > 0 && !(name in ROOM_REACTIONS) && roomReactionEmoji(name))
    .map(([name, count]) => ({ name, label: name, emoji: name, count }))
    .sort((a, b) => b.count - a.count),
];

const timeOf = (time: string | undefined): number => Date.parse(time ?? '') || 0;

export const mergeWebinarMessages = (
  before: readonly WebinarMessage[],
  incoming: readonly WebinarMessage[],
): readonly WebinarMessage[] => mergeMessages(before, incoming, MOST_MESSAGES);

/**
 * Open questions come first, the most wanted at the top. While the host is about to press a button, the questions keep
 * the places that they have in `held`, and new ones are added below.
 */
export const orderQuestions = (questions: readonly WebinarQuestion[], held?: readonly string[]): WebinarQuestion[] => {
  const placeOf = ({ id, status }: WebinarQuestion): number => {
    if (!held) return status === 'open' ? 0 : 1;
    return held.includes(id) ? held.indexOf(id) : held.length;
  };
  return questions.toSorted((a, b) => placeOf(a) - placeOf(b));
};

/** Counts messages from others after the last one that the host has seen. */
export const countUnread = (messages: readonly WebinarMessage[], lastSeenId: string | null): number =>
  messages.slice(messages.findIndex(({ id }) => id === lastSeenId) + 1).filter(({ sender }) => sender.role !== 'owner')
    .length;

/** The same for comments from the destinations, whose list starts with the newest. */
export const countNewComments = (comments: readonly ChatItem[], last: ChatItem | undefined): number => {
  const seen = last ? comments.indexOf(last) : -1;
  return (seen < 0 ? comments : comments.slice(0, seen)).filter(({ isCommentByStreamer }) => !isCommentByStreamer)
    .length;
};

/**
 * The reactions since the last read, with the time of the newest by the service's clock. The first read returns none:
 * it only sets the starting point.
 */
export const reactionsSince = (recent: readonly RoomReaction[], since: number | undefined) => {
  const newest = Math.max(since ?? 0, ...recent.map(({ at }) => timeOf(at)));
  const fresh = recent.filter(({ at, reaction }) => timeOf(at) > (since ?? newest) && roomReactionEmoji(reaction));
  return { fresh: fresh.toSorted((a, b) => timeOf(a.at) - timeOf(b.at)), shownUntil: newest };
};

/** Adds the host's reaction, or removes it if it is there. */
export const toggleReaction = (reactions: readonly MessageReaction[], reaction: string): MessageReaction[] => {
  const before = reactions.find((one) => one.reaction === reaction)?.by ?? [];
  const by = before.includes(HOST) ? before.filter((id) => id !== HOST) : [...before, HOST];
  const others = reactions.filter((one) => one.reaction !== reaction);
  return [...others, ...(by.length > 0 ? [{ reaction, by, count: by.length }] : [])].sort(
    (a, b) => ORDER.indexOf(a.reaction) - ORDER.indexOf(b.reaction),
  );
};
export const isOfHost = ({ by }: MessageReaction): boolean => by.includes(HOST);

export type ChatSource = 'all' | 'webinar' | 'vero';
export type TimelineItem = { at: number } & (
  | { kind: 'webinar'; message: WebinarMessage }
  | { kind: 'vero'; message: ChatItem }
);

/** The messages of the room and the comments from the destinations in one list, the oldest first. */
export const chatTimeline = (
  messages: readonly WebinarMessage[],
  audience: readonly ChatItem[],
  source: ChatSource,
): TimelineItem[] =>
  [
    ...(source === 'vero'
      ? []
      : messages.map((message) => ({ kind: 'webinar' as const, at: timeOf(message.createdAt), message }))),
    ...(source === 'webinar'
      ? []
      : audience.map((message) => ({ kind: 'vero' as const, at: message.timestamp, message })).toReversed()),
  ].sort((a, b) => a.at - b.at);
