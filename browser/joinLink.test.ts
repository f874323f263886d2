/*
 * Leads an invite through three answers with a made-up address and service: a network error and a
 * 503 leave the code in place, and the success removes it. The listener subscribes after the code
 * was delivered and must still hear it.
 */
import { expect, test, vi } from 'vitest';
import { followJoinLink } from './joinLink';

test('an invite stays in the address until the service has answered about it', async () => {
  const location = { href: 'http://127.0.0.1:4173/?join=AB12CD34&lang=de#top' } as Location;
  // Writes the new address back, as a browser would, so that later reads see the change.
  const replaceState = vi.fn((_state: unknown, _title: string, address: URL) => {
    location.href = address.href;
  });
  const answers = [{ ok: false, message: 'Network Error' }, { ok: false, status: 503 }, { ok: true }];
  const production = { resolveInvite: async () => answers.shift() } as Record<string, unknown>;
  followJoinLink(production, { location, history: { state: 1, replaceState } as unknown as History });

  const heard = vi.fn();
  (production.onJoinLink as (listener: typeof heard) => void)(heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith('AB12CD34'));
  expect(replaceState).not.toHaveBeenCalled();

  const resolve = production.resolveInvite as () => Promise<unknown>;
  await resolve();
  await resolve();
  expect(replaceState).not.toHaveBeenCalled();
  expect(await resolve()).toEqual({ ok: true });
  expect(location.href).toBe('http://127.0.0.1:4173/?lang=de#top');
});
