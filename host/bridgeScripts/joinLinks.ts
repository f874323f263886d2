type Listener = (code: string) => void;
/** Stores one code. */
type Place = { read: () => string; write: (code: string) => void };

const inMemory = (): Place => {
  let held = '';
  return {
    read: () => held,
    write: (code) => {
      held = code;
    },
  };
};

const KEY = 'varnelo:join-link';
/** Survives a reload of the page. Signing in reloads it, and the link must not be lost. */
export const keptByWindow: Place = {
  read: () => window.sessionStorage.getItem(KEY) ?? '',
  write: (code) => window.sessionStorage.setItem(KEY, code),
};

/**
 * Passes on invite codes from links. A code that arrives before the Studio listens waits for the first listener. That
 * listener is called only after `subscribe` has returned the function that ends the subscription.
 */
export const createJoinLinkQueue = (waiting = inMemory()) => {
  const listeners = new Set<Listener>();

  return {
    deliver: (given: unknown) => {
      const code = String(given ?? '').trim();
      if (!code) return;
      if (listeners.size === 0) waiting.write(code);
      for (const listener of [...listeners]) listener(code);
    },
    subscribe: (listener: unknown): (() => void) => {
      if (typeof listener !== 'function') return () => {};
      const subscribed = listener as Listener;
      listeners.add(subscribed);
      const code = waiting.read();
      waiting.write('');
      if (code) queueMicrotask(() => subscribed(code));
      return () => {
        listeners.delete(subscribed);
      };
    },
  };
};
