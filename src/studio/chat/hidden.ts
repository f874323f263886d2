import { createStore, type Store } from '../../store';
import type { ChatItem } from '../program';
import { chatItemKey } from './chatItem';

/** What the operator does not want to see, nor the audience on the canvas. */
export type Hidden = { messages: ReadonlySet<string>; senders: ReadonlySet<string> };

/** Whoever writes under the host's name is not the host. */
export const isHidden = ({ messages, senders }: Hidden, item: ChatItem): boolean =>
  messages.has(chatItemKey(item)) || (!item.isCommentByStreamer && senders.has(item.profileDisplayName));

export const createHidden = (): Store<Hidden> => createStore<Hidden>({ messages: new Set(), senders: new Set() });
