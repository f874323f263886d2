import type { StatePart } from '../runtime';
import type { Hidden } from './hidden';

export type ChatState = {
  chatSocketStatus: 'idle' | 'connecting' | 'connected' | 'error';
  /** The number of messages in this broadcast. `chatData` cannot tell: it keeps only the newest. */
  chatArrivals: number;
  /** Kept until Studio closes: neither a new broadcast nor a page that takes over shows hidden messages again. */
  chatHidden: Hidden;
};

declare module '../runtime/state' {
  interface StudioState extends ChatState {}
}

export const chatPart: StatePart<ChatState> = {
  initial: () => ({ chatSocketStatus: 'idle', chatArrivals: 0, chatHidden: { messages: [], senders: [] } }),
};
