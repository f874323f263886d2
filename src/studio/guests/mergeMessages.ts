/*
 * Combines two message lists into one in order of time, and hands back the before array itself
 * when nothing has changed, so that a caller can compare by reference.
 */
import { keepUnchanged } from '../remote';

type Message = { id: string; createdAt?: string | null };

/**
 * A missing or unreadable date counts as 0, so such a message sorts first and is cut first.
 */
export const timeOfMessage = ({ createdAt }: Pick<Message, 'createdAt'>): number => Date.parse(createdAt ?? '') || 0;

/** Merges both lists without duplicates, sorted by time, and keeps the newest `most`. */
export const mergeMessages = <Each extends Message>(
  before: readonly Each[],
  added: readonly Each[],
  most: number,
): readonly Each[] => {
  const byId = new Map(before.map((message) => [message.id, message]));
  for (const message of added) byId.set(message.id, keepUnchanged(byId.get(message.id), message));
  const messages = [...byId.values()]
    .sort((a, b) => timeOfMessage(a) - timeOfMessage(b) || a.id.localeCompare(b.id))
    .slice(-most);
  const isSame = messages.length === before.length && messages.every((message, index) => message === before[index]);
  return isSame ? before : messages;
};
