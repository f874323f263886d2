import type { ChatItem } from '../program';
import { chatItemKey } from './chatItem';

/** What the operator does not want to see, nor the audience on the canvas. */
export type Hidden = { messages: readonly string[]; senders: readonly string[] };

/** Whoever writes under the host's name is not the host. */
export const isHidden = ({ messages, senders }: Hidden, item: ChatItem): boolean =>
  messages.includes(chatItemKey(item)) || (!item.isCommentByStreamer && senders.includes(item.profileDisplayName));
