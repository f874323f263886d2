import { normalizeAxiosError } from '../host/api/failures';
import { askTwice } from '../host/network/askTwice';
import type { Shared } from '../host/shared';

type Given = Pick<Shared, 'bridge' | 'clients'>;

/** Answers questions about the computer, as far as a browser can. */
export const registerDeviceHandlers = ({ bridge, clients }: Given): void => {
  bridge.answer('devices', 'list', async () => {
    const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
    // Devices have no names until the operator has allowed their use.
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
      // Ask the server each time, because a cached answer also comes without a network.
      await askTwice((timeoutMs) => clients.userAxios('auth/get-varnelo-key', { timeoutMs }));
      return { ...answer, online: true, latencyMs: Math.round(performance.now() - startedAt) };
    } catch (failure) {
      return { ...answer, online: false, latencyMs: null, error: normalizeAxiosError(failure) };
    }
  });
};
