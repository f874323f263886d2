import { useState } from 'react';
import type { ChatItem } from '../../program';
import { useStudio } from '../../runtime';

/** The newest messages, or after `hold` a frozen copy of them until `letGo`. */
export const useHeldMessages = () => {
  const messages = useStudio((state) => state.chatData);
  const arrivals = useStudio((state) => state.chatArrivals);
  const [held, setHeld] = useState<{ messages: readonly ChatItem[]; arrivals: number } | null>(null);
  // Another broadcast has begun.
  if (held && held.arrivals > arrivals) setHeld(null);
  return {
    messages: held?.messages ?? messages,
    isHeld: held !== null,
    missed: held ? arrivals - held.arrivals : 0,
    hold: () => setHeld((before) => before ?? { messages, arrivals }),
    letGo: () => setHeld(null),
  };
};
