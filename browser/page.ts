import type { Page, PageTransport } from '../shell/index';
import { createSignal } from '../shell/signal';

type Listener = (payload: unknown) => void;
type Served = {
  call: (channel: string, payload: unknown, sender: Page) => unknown;
  message: (channel: string, payload: unknown, sender: Page) => void;
};

/** The page in which the host runs, in the form in which the host's domains know a window's page. */
export const createOwnPage = () => {
  const listeners = new Map<string, Set<Listener>>();
  const gone = createSignal<[reason: string]>();
  let isGone = false;
  window.addEventListener('pagehide', () => {
    isGone = true;
    gone.emit('pagehide');
  });

  const mainWindow = {
    isPage: () => true,
    push: (channel: string, payload?: unknown) => {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
    },
    onPageGone: gone.listen,
    /** The host ends with its page, so this never happens. */
    onPageNavigated: createSignal().listen,
  };

  /** Offers the same calls as to a host in another process. */
  const transportTo = ({ call, message }: Served): PageTransport => {
    // Domains only need it to tell pages apart, and there is just this one.
    const sender = {} as Page;
    return {
      call: async (channel, payload) => call(channel, payload, sender),
      send: (channel, payload) => message(channel, payload, sender),
      listen: (channel, listener) => {
        const all = listeners.get(channel) ?? new Set<Listener>();
        listeners.set(channel, all.add(listener));
        return () => all.delete(listener);
      },
    };
  };
  return { mainWindow, transportTo, isGone: () => isGone };
};
