import type { ChatItem } from '../program';
import { chatItemKey } from './chatItem';

/** Messages and senders that the operator has hidden, here and in the chat box on the canvas. */
export type Hidden = { messages: readonly string[]; senders: readonly string[] };

/** The host's own messages stay, even if the operator blocks somebody who uses the host's name. */
export const isHidden = ({ messages, senders }: Hidden, item: ChatItem): boolean =>
  messages.includes(chatItemKey(item)) || (!item.isCommentByStreamer && senders.includes(item.profileDisplayName));
