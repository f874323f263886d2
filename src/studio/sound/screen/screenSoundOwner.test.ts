/*
 * Checks by a table which one origin `pickSystemAudioOwner` gives the channel to, and whether that
 * owner is on air.
 */
import { expect, test } from 'vitest';
import { LOOPBACK, pickSystemAudioOwner, SYSTEM_LOOPBACK } from './screenSoundOwner';

const share = (origin: string | undefined, isOnAir: boolean) => ({ id: '', origin, isOnAir });

test.each([
  ['a window before the screen', [share(SYSTEM_LOOPBACK, true), share('window', true)], '', ['window', true]],
  [
    'the screen on air before a window in Preview',
    [share('window', false), share(SYSTEM_LOOPBACK, true)],
    '',
    [SYSTEM_LOOPBACK, true],
  ],
  ['a window in Preview for its meter only', [share(undefined, true), share('window', false)], '', ['window', false]],
  ['an assigned device before everything', [share('window', true)], LOOPBACK, [LOOPBACK, true]],
  ['nothing without a share', [], LOOPBACK, undefined],
  ['nothing for a share without sound', [share(undefined, true)], '', undefined],
])('the channel carries %s', (_name, shares, assigned, expected) => {
  // Window and system origins count as taken in every row, the loopback only where the row assigns
  // it. Rows without an owner compare `undefined` itself, as `&&` stops there.
  const owner = pickSystemAudioOwner(shares, (origin) => origin !== LOOPBACK || origin === assigned);
  expect(owner && [owner.origin, owner.isOnAir]).toEqual(expected);
});
