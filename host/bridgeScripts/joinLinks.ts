type Listener = (code: string) => void;

const WAITING = 'varnelo:join-link';

/**
 * Invite codes from links. One that arrives before the Studio listens waits for the first listener, which gets it after
 * it has been given the means to stop listening. It waits in what the window keeps: who signs in first starts the page
 * anew with that.
 */
export const createJoinLinkQueue = (kept: () => Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) => {
  const listeners = new Set<Listener>();

  return {
    deliver: (given: unknown) => {
      const code = String(given ?? '').trim();
      if (!code) return;
      if (listeners.size === 0) kept().setItem(WAITING, code);
      for (const listener of [...listeners]) listener(code);
    },
    subscribe: (listener: unknown): (() => void) => {
      if (typeof listener !== 'function') return () => {};
      const subscribed = listener as Listener;
      listeners.add(subscribed);
      const code = kept().getItem(WAITING);
      kept().removeItem(WAITING);
      if (code) queueMicrotask(() => subscribed(code));
      return () => {
        listeners.delete(subscribed);
      };
    },
  };
};
