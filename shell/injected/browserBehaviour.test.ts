import { expect, test } from 'vitest';
import { belongsToTheBrowser } from './browserBehaviour';

const NONE = { ctrlKey: false, shiftKey: false, altKey: false, metaKey: false };

test.each([
  { name: 'redo on a French keyboard', key: 'Z', code: 'KeyW', is: false },
  { name: 'closing the window on a French keyboard', key: 'W', code: 'KeyZ', is: true },
  { name: 'closing the window on a Hebrew keyboard', key: "'", code: 'KeyW', is: true },
])('$name belongs to the browser: $is', ({ key, code, is }) => {
  expect(belongsToTheBrowser({ ...NONE, ctrlKey: true, shiftKey: true, key, code })).toBe(is);
});
