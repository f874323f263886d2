/*
 * Spreads the service's account notices to any number of listeners through one subscription. A
 * notice can carry a kind, which goes to the listeners, and a connection flag, which goes to the
 * watchers when it changes. The first listener or a new token subscribes, and the last one to
 * leave unsubscribes and lowers the flag. The hooks connect React components to one hub for the
 * whole page.
 */
import { useCallback, useEffect, useRef, useSyncExternalStore } from 'react';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';

type RoomEvents = NonNullable<VarNeloBridge['roomEvents']>;
type KindListener = (kind: string) => void;

const ACCOUNT_DELETED = 'account';
export const isAccountDeletedKind = (kind: string): boolean => kind === ACCOUNT_DELETED;

/** Reports the service's events about the signed-in account. All listeners share one subscription with the newest token. */
export const createAccountEventHub = (roomEvents: () => RoomEvents | undefined) => {
  const listeners = new Set<KindListener>();
  const watchers = new Set<() => void>();
  let isVero = false;
  let subscribedToken = '';
  // The bridge object that already has `hear`. Listeners come and go without binding again, which
  // would deliver each notice twice.
  let boundTo: RoomEvents | undefined;

  const setVero = (next: boolean) => {
    if (next === isVero) return;
    isVero = next;
    // Goes over a copy, so a watcher may add or remove watchers while it is called.
    for (const watcher of [...watchers]) watcher();
  };
  const hear = (notice: unknown) => {
    const { vero, kind } = (notice ?? {}) as { vero?: unknown; kind?: unknown };
    // A true flag counts only while somebody listens. A notice that arrives after the last stop
    // therefore leaves it false.
    if (typeof vero === 'boolean') setVero(vero && listeners.size > 0);
    if (typeof kind !== 'string' || !kind) return;
    for (const listener of [...listeners]) {
      try {
        listener(kind);
      } catch (error) {
        // The other listeners must still get the event.
        console.error('[account-events]', error);
      }
    }
  };
  const bind = (bridge: RoomEvents) => {
    if (boundTo === bridge) return;
    bridge.onAccount?.(hear);
    boundTo = bridge;
  };

  return {
    isVero: () => isVero,
    size: () => listeners.size,
    watch: (watcher: () => void) => {
      watchers.add(watcher);
      return () => {
        watchers.delete(watcher);
      };
    },
    listen: (token: string, given: KindListener): (() => void) => {
      const bridge = roomEvents();
      // The caller gets a stop function in this case too, so an effect can return it without a
      // check.
      if (!bridge?.subscribeAccount || !bridge.onAccount || !token) return () => {};
      bind(bridge);
      // A wrapper, because the same function may listen twice.
      const listener: KindListener = (kind) => given(kind);
      listeners.add(listener);
      // Listening with `t1`, `t1` and then `t2` subscribes twice: for the first listener and for
      // the changed token. The second call just joins.
      if (listeners.size === 1 || token !== subscribedToken) {
        subscribedToken = token;
        bridge.subscribeAccount({ token }).catch(() => {});
      }
      return () => {
        // `delete` returns false on a repeated stop, so one listener cannot unsubscribe for the
        // others twice.
        if (!listeners.delete(listener) || listeners.size > 0) return;
        subscribedToken = '';
        setVero(false);
        bridge.unsubscribeAccount?.().catch(() => {});
      };
    },
  };
};

export type AccountEvents = Pick<ReturnType<typeof createAccountEventHub>, 'isVero' | 'watch' | 'listen'>;

export const accountEventHub = createAccountEventHub(() =>
  typeof window === 'undefined' ? undefined : window.varnelo?.roomEvents,
);

/** Calls `listener` with the kind of each event. Returns whether the live connection to the service is up. */
export const useAccountRoomEvents = (token: string, listener: KindListener): boolean => {
  const latest = useRef(listener);
  // Runs after every render, so events reach the newest `listener`. The subscription below can
  // then depend on the token alone, and an inline function does not cause a new one at each
  // render.
  useEffect(() => {
    latest.current = listener;
  });
  useEffect(() => accountEventHub.listen(token, (kind) => latest.current(kind)), [token]);
  return useSyncExternalStore(
    accountEventHub.watch,
    useCallback(() => accountEventHub.isVero(), []),
  );
};

export const useAccountDeletedSignOut = (token: string, signOut: () => void): void => {
  const firedFor = useRef('');
  useAccountRoomEvents(token, (kind) => {
    if (!isAccountDeletedKind(kind) || firedFor.current === token) return;
    // Remembered before signing out, so that a repeated event for the same token does nothing.
    // Another token may fire again.
    firedFor.current = token;
    signOut();
  });
};
