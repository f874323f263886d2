import { CancelledLoginError } from './browserSlot';

const RELAY_TIMEOUT_MS = 300_000;
const CALLBACKS = ['platform', 'facebook', 'google', 'apple'] as const;
export type Callback = (typeof CALLBACKS)[number];

type Parsed =
  | { ok: true; callback: Callback; state: string; handoff: string; error: string }
  | { ok: false; reason: 'malformed' | 'scheme' | 'callback' };

/** Reads only these fields of a link, because any program on the computer may have created it. */
export const parseRelayCallback = (link: string, scheme: string): Parsed => {
  if (!URL.canParse(link)) return { ok: false, reason: 'malformed' };
  const url = new URL(link);
  if (url.protocol !== `${scheme}:`) return { ok: false, reason: 'scheme' };
  const callback = CALLBACKS.find((name) => url.pathname === `/${name}/callback`);
  if (!callback || url.host !== 'oauth' || url.username || url.password) return { ok: false, reason: 'callback' };
  const fragment = new URLSearchParams(url.hash.slice(1));
  const read = (name: string) => url.searchParams.get(name) || fragment.get(name) || '';
  return { ok: true, callback, state: read('state'), handoff: read('handoff'), error: read('error') };
};

/** The provider's error code when the operator declines. */
const DECLINED: Record<Callback, string> = {
  platform: 'access_denied',
  facebook: 'access_denied',
  google: 'access_denied',
  apple: 'user_cancelled_authorize',
};

type Wait = { callback: Callback; settle: (handoff: string) => void; fail: (failure: Error) => void };

type Given = {
  scheme: string;
  focusMainWindow: () => void;
  /** Never log a state or a hand-off code. */
  warn: (line: string) => void;
};

/** Passes each link from the browser to the attempt that is waiting for it. */
export const createReturningLinks = ({ scheme, focusMainWindow, warn }: Given) => {
  const waits = new Map<string, Wait>();

  return {
    /** Resolves with the hand-off code for the attempt with this state. */
    wait: async (callback: Callback, state: string, signal: AbortSignal): Promise<string> => {
      signal.throwIfAborted();
      let timer: NodeJS.Timeout | undefined;
      let abandon = () => {};
      try {
        return await new Promise<string>((settle, fail) => {
          timer = setTimeout(() => fail(new Error('Sign-in timed out. Please try again.')), RELAY_TIMEOUT_MS);
          abandon = () => fail(signal.reason);
          signal.addEventListener('abort', abandon);
          waits.set(state, { callback, settle, fail });
        });
      } finally {
        clearTimeout(timer);
        signal.removeEventListener('abort', abandon);
        waits.delete(state);
      }
    },

    receive: (link: string): void => {
      const parsed = parseRelayCallback(link, scheme);
      if (!parsed.ok) {
        warn(`external OAuth callback ignored: ${parsed.reason}`);
        return;
      }
      const { callback, state, handoff, error } = parsed;
      const wait = waits.get(state);
      focusMainWindow();
      if (wait?.callback !== callback) {
        warn('external OAuth callback ignored: unknown-state');
        return;
      }
      waits.delete(state);
      if (!error && handoff) {
        wait.settle(handoff);
        return;
      }
      // The error comes from outside. It is logged only if it looks like an error code.
      const category = error ? (error.match(/^[\w.-]{1,60}$/)?.[0] ?? 'other') : 'incomplete';
      warn(`external OAuth callback failed: category=${category}`);
      const message = error
        ? 'Sign-in could not be completed. Please try again.'
        : 'The sign-in callback was incomplete. Please try again.';
      wait.fail(error === DECLINED[callback] ? new CancelledLoginError() : new Error(message));
    },
  };
};
export type ReturningLinks = ReturnType<typeof createReturningLinks>;
