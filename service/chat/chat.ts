import { newId } from '../accounts/accounts';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Broadcast } from '../mediaApi/broadcasts';

export const LONGEST_COMMENT = 500;
/** Sent again to a Studio that was cut off for a moment. It skips the ids that it has shown already. */
const TOLD_AGAIN = 30;
const TELL_VIEWERS_EVERY_MS = 1000;

export type ChatItem = {
  id: string;
  type: 'comment' | 'reaction';
  value: string;
  platformName: string;
  profileDisplayName: string;
  profilePhotoUrl: string;
  isCommentByStreamer: boolean;
  timestamp: number;
};
/** The payload of the `Chat-Data` event, for the Studio of a broadcast. */
export type ChatData = { chatData?: object[]; viewers?: { platform: string; count: number }[] };

type Given = {
  tellStudio: (broadcastId: string, event: 'Chat-Data', payload: ChatData) => void;
  tellViewers: (broadcastId: string, item: ChatItem) => void;
};

const readText = (given: unknown): string => {
  const text = asText(given);
  if (!text) throw new Refusal(400, 'Comment text is empty.');
  if (text.length > LONGEST_COMMENT) throw new Refusal(400, 'Chat messages are limited to 500 characters.');
  return text;
};

const authorOf = (name: unknown) => ({ profileDisplayName: asText(name).slice(0, 80) || 'Viewer' });

/** The conversation around each broadcast, and how many people watch it here. */
export const createChat = ({ tellStudio, tellViewers }: Given) => {
  const latest = new Map<string, ChatItem[]>();
  const viewers = new Map<string, number>();
  const toldViewers = new Map<string, number>();
  const telling = new Set<string>();

  const say = (broadcastId: string, given: Partial<ChatItem> & Pick<ChatItem, 'value'>): ChatItem => {
    const item: ChatItem = {
      id: newId(),
      type: 'comment',
      platformName: 'varnelo',
      profileDisplayName: '',
      profilePhotoUrl: '',
      isCommentByStreamer: false,
      timestamp: Date.now(),
      ...given,
    };
    latest.set(broadcastId, [...(latest.get(broadcastId) ?? []), item].slice(-TOLD_AGAIN));
    tellStudio(broadcastId, 'Chat-Data', { chatData: [item] });
    tellViewers(broadcastId, item);
    return item;
  };
  const viewersOf = (broadcastId: string) => [{ platform: 'varnelo', count: viewers.get(broadcastId) ?? 0 }];
  const tellCount = (broadcastId: string): void => {
    telling.delete(broadcastId);
    const count = viewers.get(broadcastId) ?? 0;
    if (toldViewers.get(broadcastId) === count) return;
    toldViewers.set(broadcastId, count);
    tellStudio(broadcastId, 'Chat-Data', { viewers: viewersOf(broadcastId) });
  };

  return {
    /**
     * Adds the host's own comment, under the id that the Studio already shows. The same id again means that the answer
     * was lost and the Studio repeats its call.
     */
    answer: ({ id }: Broadcast, comment: Fields): ChatItem => {
      const commentId = asText(comment.id) || newId();
      const known = latest.get(id)?.find((item) => item.id === commentId);
      if (known) return known;
      return say(id, {
        id: commentId,
        value: readText(comment.value),
        profileDisplayName: asText(comment.profileDisplayName),
        profilePhotoUrl: asText(comment.profilePhotoUrl),
        isCommentByStreamer: true,
      });
    },
    comment: (broadcastId: string, { name, text }: Fields): ChatItem =>
      say(broadcastId, { value: readText(text), ...authorOf(name) }),
    heart: (broadcastId: string, { name }: Fields): ChatItem =>
      say(broadcastId, { type: 'reaction', value: '❤️', ...authorOf(name) }),
    count: (broadcastId: string, change: 1 | -1): void => {
      viewers.set(broadcastId, (viewers.get(broadcastId) ?? 0) + change);
      if (telling.has(broadcastId)) return;
      telling.add(broadcastId);
      setTimeout(tellCount, TELL_VIEWERS_EVERY_MS, broadcastId).unref();
    },
    /** The latest items and counts, for a Studio that connects. After a recovery, it still shows those of before. */
    missed: (broadcastId: string): ChatData => {
      const chatData = latest.get(broadcastId);
      return { viewers: viewersOf(broadcastId), ...(chatData && { chatData }) };
    },
  };
};
export type Chat = ReturnType<typeof createChat>;
