/*
 * Checks which key presses are left to the browser, judged by the letter typed or, in other
 * alphabets, by the key's place.
 */
import { expect, test } from 'vitest';
import { belongsToTheBrowser } from './browserBehaviour';

const NONE = { ctrlKey: false, shiftKey: false, altKey: false, metaKey: false };

// With Ctrl and Shift, "Z" becomes KeyZ, which is not in the set, although its place KeyW is. The
// Hebrew key types no Latin letter, so its place decides.
test.each([
  { name: 'redo on a French keyboard', key: 'Z', code: 'KeyW', is: false },
  { name: 'closing the window on a French keyboard', key: 'W', code: 'KeyZ', is: true },
  { name: 'closing the window on a Hebrew keyboard', key: "'", code: 'KeyW', is: true },
])('$name belongs to the browser: $is', ({ key, code, is }) => {
  expect(belongsToTheBrowser({ ...NONE, ctrlKey: true, shiftKey: true, key, code })).toBe(is);
});

test('going back in the history belongs to the browser', () => {
  // The fields of a real event are not its own: they are read from its prototype.
  const event = Object.create({ ...NONE, altKey: true, key: 'ArrowLeft', code: 'ArrowLeft' });
  expect(belongsToTheBrowser(event)).toBe(true);
});
