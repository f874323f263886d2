/*
 * Checks the account event hub against a fake bridge whose events the test sends by hand. The
 * first test follows the shared subscription from the first listener to the last; the second makes
 * one listener throw.
 */
import { expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createAccountEventHub } from './accountEvents';

const createService = () => {
  let tell = (_: unknown) => {};
  const roomEvents = {
    subscribeAccount: vi.fn(async () => ({ ok: true })),
    unsubscribeAccount: vi.fn(async () => ({ ok: true })),
    onAccount: vi.fn((listener: (notice: unknown) => void) => {
      tell = listener;
    }),
  };
  const hub = createAccountEventHub(() => roomEvents as unknown as VarNeloBridge['roomEvents']);
  // `tell` is replaced once the hub binds its listener, so this wrapper looks it up at each call.
  // Returning the variable itself would hand out the empty function.
  return { hub, roomEvents, tell: (notice: unknown) => tell(notice) };
};

test('all listeners share one subscription, which uses the newest token', () => {
  const { hub, roomEvents, tell } = createService();
  const heard = vi.fn();
  const stopFirst = hub.listen('t1', heard);
  const stopSecond = hub.listen('t1', heard);
  expect(roomEvents.subscribeAccount).toHaveBeenCalledOnce();
  tell({ vero: true, kind: 'invitations' });
  // The same function listens twice and is called twice, since each `listen` counts separately.
  expect([heard.mock.calls, hub.isVero()]).toEqual([[['invitations'], ['invitations']], true]);
  const stopThird = hub.listen('t2', heard);
  expect(roomEvents.subscribeAccount.mock.calls).toEqual([[{ token: 't1' }], [{ token: 't2' }]]);

  // Stopping the first listener twice must not count as two, or the third would lose the
  // subscription.
  for (const stop of [stopFirst, stopFirst, stopSecond]) stop();
  expect(roomEvents.unsubscribeAccount).not.toHaveBeenCalled();
  stopThird();
  expect(roomEvents.unsubscribeAccount).toHaveBeenCalledOnce();
  expect(hub.isVero()).toBe(false);
  // The bridge listener stays bound after the last stop, so a late notice still arrives and must
  // not raise the flag.
  tell({ vero: true });
  expect(hub.isVero()).toBe(false);
  expect(roomEvents.onAccount).toHaveBeenCalledOnce();
});

test('the other listeners still get an event if one of them fails', () => {
  const { hub, tell } = createService();
  const heard = vi.fn();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  hub.listen('t1', () => {
    throw new Error('no');
  });
  hub.listen('t1', heard);
  tell({ kind: 'all' });
  // An empty kind reaches nobody.
  tell({ kind: '' });
  expect(heard.mock.calls).toEqual([['all']]);
});
