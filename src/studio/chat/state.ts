import type { StatePart } from '../runtime';

export type ChatState = {
  chatSocketStatus: 'idle' | 'connecting' | 'connected' | 'error';
  /** How many messages have come during this broadcast: a list that is full no longer grows. */
  chatArrivals: number;
};

declare module '../runtime/state' {
  interface StudioState extends ChatState {}
}

export const chatPart: StatePart<ChatState> = {
  initial: () => ({ chatSocketStatus: 'idle', chatArrivals: 0 }),
};
