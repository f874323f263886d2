/*
 * Checks how a username is suggested, which fields the dialog asks for, and how requests replace
 * each other.
 */
import { expect, test, vi } from 'vitest';
import { createHandleRequests } from './handleRequests';
import { neededHandle, suggestHandle } from './neededHandle';

// In the third row, the part before the @ becomes "42.j.doe", then loses everything before its
// first letter. "Al" is below the minimum of three characters, so nothing is suggested.
test.each([
  ['Studio Night Owl', '', 'studio.night.owl'],
  ['Über Café', '', 'u.ber.cafe'],
  ['', '42.j_doe@example.org', 'j.doe'],
  ['Al', '', ''],
])('"%s" or "%s" suggests "%s"', (fullName, email, suggested) => {
  expect(suggestHandle(fullName, email)).toBe(suggested);
});

// The third account looks complete, yet both fields are asked for.
test.each([
  [{ nickname: 'ada', category: '' }, [false, true]],
  [{ nickname: '_Ada', category: 'Gamer' }, [true, false]],
  [{ nickname: 'ada', category: 'Gamer' }, [true, true]],
  [{}, [true, true]],
])('with %j the dialog asks for username and category: %j', (user, asked) => {
  const { asksNickname, asksCategory } = neededHandle({ id: 'u1', ...user } as Parameters<typeof neededHandle>[0]);
  expect([asksNickname, asksCategory]).toEqual(asked);
});

test('a new request replaces the one before, and a callback can make another one', () => {
  const { store, actions } = createHandleRequests();
  const onCancel = vi.fn();
  const again = { actionLabel: 'Again', onReady: () => {} };
  actions.requestHandle({ actionLabel: 'Join now', onReady: () => {}, onCancel });
  // This callback makes a request while the current one is being completed. It survives only
  // because the store is emptied before the callback runs.
  actions.requestHandle({ actionLabel: 'Send invite', onReady: () => actions.requestHandle(again) });
  expect(onCancel).toHaveBeenCalledTimes(1);
  actions.handleChosen();
  expect(store.getState()).toBe(again);
  actions.cancelHandleRequest();
  expect(store.getState()).toBeUndefined();
});
