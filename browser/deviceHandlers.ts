import { normalizeAxiosError } from '../host/api/failures';
import type { Shared } from '../host/shared';

const HEALTH_WITHIN_MS = 3000;

type Given = Pick<Shared, 'bridge' | 'clients'>;

/** What a page asks about the computer, as far as a browser can tell. */
export const registerDeviceHandlers = ({ bridge, clients }: Given): void => {
  bridge.answer('devices', 'list', async () => {
    const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
    // They have no names until the operator has allowed their use.
    const named = (kind: MediaDeviceKind) =>
      devices.filter((device) => device.kind === kind && device.label).map(({ label }) => label);
    const cameras = named('videoinput');
    const microphones = named('audioinput');
    const speakers = named('audiooutput');
    return { ok: true as const, cameras, microphones, speakers };
  });

  bridge.answer('network', 'health', async () => {
    const startedAt = performance.now();
    const answer = { checkedAt: Date.now(), source: 'web' };
    try {
      // Asked for each time: what the page has in memory is there without a network, too.
      await clients.userAxios('auth/get-varnelo-key', { timeoutMs: HEALTH_WITHIN_MS });
      return { ...answer, online: true, latencyMs: Math.round(performance.now() - startedAt) };
    } catch (failure) {
      return { ...answer, online: false, latencyMs: null, error: normalizeAxiosError(failure) };
    }
  });
};
