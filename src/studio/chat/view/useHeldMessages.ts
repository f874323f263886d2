import { useState } from 'react';
import type { ChatItem } from '../../program';
import { useStudio } from '../../runtime';

/** The messages as they come, or as they stood when somebody began to read or to point at them. */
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
