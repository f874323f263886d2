type Listener = (code: string) => void;
/** Holds one code. */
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
/** Whoever signs in first starts the page anew, which must not cost them the link. */
export const keptByWindow: Place = {
  read: () => window.sessionStorage.getItem(KEY) ?? '',
  write: (code) => window.sessionStorage.setItem(KEY, code),
};

/**
 * Invite codes from links. One that arrives before the Studio listens waits for the first listener, which gets it after
 * it has been given the means to stop listening.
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
