import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { patch, type Store, watch } from '../../store';
import { isAtWork } from './broadcasting';
import type { NetworkHealth, StudioState } from './state';

const CHECK_EVERY_MS = 5000;
/** Off air. The word "Ready" must be true before the operator goes live. */
const CHECK_IN_QUIET_EVERY_MS = 15_000;

type HostHealth = { online?: unknown; latencyMs?: unknown; source?: unknown };
type Connection = { effectiveType?: string; downlink?: number; rtt?: number };

/** During a show, or once the network is down, its state is checked more often. */
const needsWatching = (state: StudioState): boolean => !state.networkHealth.online || isAtWork(state);

type Given = { store: Store<StudioState>; bridge: VarNeloBridge; page: Window };

export const createNetworkHealth = ({ store, bridge, page }: Given) => {
  let askedAt = performance.now();
  const refreshNetworkHealth = async () => {
    const startedAt = performance.now();
    askedAt = startedAt;
    const host = ((await bridge.network?.health?.().catch(() => undefined)) ?? {}) as HostHealth;
    // A newer check has started: ignore this answer.
    if (askedAt !== startedAt) return;
    const tookMs = Math.round(performance.now() - startedAt);
    const online = typeof host.online === 'boolean' ? host.online : page.navigator.onLine;
    const { effectiveType, downlink, rtt } =
      (page.navigator as Navigator & { connection?: Connection }).connection ?? {};
    const networkHealth: NetworkHealth = {
      online,
      checkedAt: Date.now(),
      latencyMs: typeof host.latencyMs === 'number' ? host.latencyMs : online ? tookMs : null,
      effectiveType,
      downlink,
      rtt,
      source: typeof host.source === 'string' ? host.source : 'browser',
    };
    patch(store, { networkHealth });
  };

  const timer = setInterval(() => {
    const isDue = performance.now() - askedAt >= CHECK_IN_QUIET_EVERY_MS;
    if (isDue || needsWatching(store.getState())) refreshNetworkHealth();
  }, CHECK_EVERY_MS);
  // A broadcast that has resumed must not stand beside the word "Offline".
  const stopWatching = watch(store, (state) => state.isVero, refreshNetworkHealth);
  page.addEventListener('online', refreshNetworkHealth);
  page.addEventListener('offline', refreshNetworkHealth);

  return {
    refreshNetworkHealth,
    dispose: () => {
      clearInterval(timer);
      stopWatching();
      page.removeEventListener('online', refreshNetworkHealth);
      page.removeEventListener('offline', refreshNetworkHealth);
    },
  };
};
