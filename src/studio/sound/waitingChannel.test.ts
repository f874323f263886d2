/*
 * Checks that a second waiting channel gets a numbered name, and that a waiting microphone is
 * mono, removable and not connected.
 */
import { expect, test } from 'vitest';
import { waitingChannel } from './waitingChannel';

test('a channel that waits takes no other channel’s name, and can be removed even as a microphone', () => {
  const present = Object.fromEntries([waitingChannel({})]);
  expect(waitingChannel(present)[0]).toBe('External Audio 2');
  expect(waitingChannel(present, '', 'mic')).toMatchObject([
    'Extra Mic',
    { mono: true, removable: true, connected: false },
  ]);
});
