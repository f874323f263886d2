import type { StatePart } from '../runtime';
import type { Hidden } from './hidden';

export type ChatState = {
  chatSocketStatus: 'idle' | 'connecting' | 'connected' | 'error';
  /** How many messages have come during this broadcast: a list that is full no longer grows. */
  chatArrivals: number;
  /** Until the Studio ends: no broadcast and no page that dies brings it back. */
  chatHidden: Hidden;
};

declare module '../runtime/state' {
  interface StudioState extends ChatState {}
}

export const chatPart: StatePart<ChatState> = {
  initial: () => ({ chatSocketStatus: 'idle', chatArrivals: 0, chatHidden: { messages: [], senders: [] } }),
};
