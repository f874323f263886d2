type Listener = (code: string) => void;

/**
 * Invite codes from links. One that arrives before the Studio listens waits for the first listener, which gets it after
 * it has been given the means to stop listening.
 */
export const createJoinLinkQueue = () => {
  const listeners = new Set<Listener>();
  let waiting = '';

  return {
    deliver: (given: unknown) => {
      const code = String(given ?? '').trim();
      if (!code) return;
      if (listeners.size === 0) waiting = code;
      for (const listener of [...listeners]) listener(code);
    },
    subscribe: (listener: unknown): (() => void) => {
      if (typeof listener !== 'function') return () => {};
      const subscribed = listener as Listener;
      listeners.add(subscribed);
      const code = waiting;
      waiting = '';
      if (code) queueMicrotask(() => subscribed(code));
      return () => {
        listeners.delete(subscribed);
      };
    },
  };
};
