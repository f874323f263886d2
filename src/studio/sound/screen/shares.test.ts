/*
 * Checks by a table which origins `pickHeard` lets through and in which order, with the text `held
 * back` added when they come only from shares that are not on air.
 */
import { expect, test } from 'vitest';
import { LOOPBACK, pickHeard, SYSTEM_LOOPBACK } from './shares';

const onVero = (origin: string | undefined) => ({ id: '', origin, isOnAir: true });
const inPreview = (origin: string) => ({ id: '', origin, isOnAir: false });

test.each([
  ['every window on Vero', [onVero('slides'), onVero('film')], '', ['slides', 'film']],
  [
    'the whole computer in the place of its windows',
    [onVero('slides'), onVero(SYSTEM_LOOPBACK)],
    '',
    [SYSTEM_LOOPBACK],
  ],
  ['nothing of a screen in Preview', [onVero('film'), inPreview(SYSTEM_LOOPBACK)], '', ['film']],
  ['each program once', [onVero('browser 1'), onVero('film'), onVero('browser 2')], '', ['browser 1', 'film']],
  ['a window in Preview for its meter only', [onVero(undefined), inPreview('film')], '', ['film', 'held back']],
  ['an assigned device before everything', [onVero('film')], LOOPBACK, [LOOPBACK]],
  ['nothing without a share', [], LOOPBACK, []],
  ['nothing for a share without sound', [onVero(undefined)], '', []],
])('the channel carries %s', (_name, shares, assigned, expected) => {
  // Here the program of an origin is its name without the closing number, so `browser 1` and
  // `browser 2` are both `browser` and the second is dropped.
  const heard = pickHeard(
    shares,
    (origin) => origin !== LOOPBACK || origin === assigned,
    (origin) => origin.replace(/ \d$/, ''),
  );
  expect([...(heard?.origins ?? []), ...(heard?.isOnAir === false ? ['held back'] : [])]).toEqual(expected);
});
