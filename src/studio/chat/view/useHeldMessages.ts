import { type RefObject, useState } from 'react';
import type { ChatItem } from '../../program';
import { useStudio } from '../../runtime';

/** Less than the height of a line. */
const AT_THE_TOP_PX = 8;

/**
 * The newest messages that a list shows, or after `hold` a frozen copy of them until `letGo`. While the reader has
 * scrolled down, the list stays frozen, and `rest` does nothing: the message that they are reading would move, and in a
 * busy chat disappear.
 */
export const useHeldMessages = (list: RefObject<HTMLElement | null>, isShown: (message: ChatItem) => boolean) => {
  const messages = useStudio((state) => state.chatData);
  const arrivals = useStudio((state) => state.chatArrivals);
  const [held, setHeld] = useState<{ messages: ReadonlySet<ChatItem>; arrivals: number } | null>(null);
  // Another broadcast has begun.
  if (held && held.arrivals > arrivals) setHeld(null);
  const [isScrolled, setScrolled] = useState(false);
  const isAway = () => (list.current?.scrollTop ?? 0) > AT_THE_TOP_PX;
  const hold = () => setHeld((before) => before ?? { messages: new Set(messages), arrivals });
  const letGo = () => setHeld(null);
  return {
    messages: [...(held?.messages ?? messages)].filter(isShown),
    missed: held ? messages.filter((message) => isShown(message) && !held.messages.has(message)).length : 0,
    isScrolled,
    hold,
    letGo,
    rest: () => {
      if (!isAway()) letGo();
    },
    onScroll: () => {
      setScrolled(isAway());
      if (isAway()) hold();
    },
  };
};
