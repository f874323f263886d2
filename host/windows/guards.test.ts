/*
 * Tests two guards of the main window as tables: which addresses it may go to, and which keys are
 * blocked during a production. Each address is tried as a release and in development, and each key
 * once pressed and once released.
 */
import { expect, test } from 'vitest';
import { isBlockedProductionShortcut } from './appShortcutPolicy';
import { isMainWindowNavigationAllowed } from './guards';

const origin = 'http://studio.localhost';

// A release allows only the entry page, with or without a fragment, while development allows other
// pages of the same origin. `studio.localhost.evil.example` begins with the text of the origin, so
// comparing beginnings would not be enough.
test.each([
  { address: `${origin}/`, release: true, development: true },
  { address: `${origin}/#scene`, release: true, development: true },
  { address: `${origin}/other.html`, release: false, development: true },
  { address: `${origin}/media/secret/%2Ftmp%2Fa.html`, release: false, development: true },
  { address: 'http://studio.localhost.evil.example/', release: false, development: false },
  { address: 'file:///tmp/page.html', release: false, development: false },
  { address: 'https://varnelo.example/', release: false, development: false },
  { address: 'no address', release: false, development: false },
])('the main window may go to $address: $release, in development $development', (asked) => {
  const run = { origin, entryAddress: `${origin}/` };
  expect(isMainWindowNavigationAllowed({ ...run, isDev: false }, asked.address)).toBe(asked.release);
  expect(isMainWindowNavigationAllowed({ ...run, isDev: true }, asked.address)).toBe(asked.development);
});

/**
 * Turns `Ctrl+Shift+KeyI` into an event with the code `KeyI`, the key `i` and two modifiers. `F5`
 * gets the key `f5` in lower case, so it is recognized by its code.
 */
const key = (pressed: string) => {
  const parts = pressed.split('+');
  const code = parts.at(-1) ?? '';
  return {
    type: 'keydown',
    key: code.replace(/^Key/, '').toLowerCase(),
    code,
    control: parts.includes('Ctrl'),
    meta: parts.includes('Meta'),
    alt: parts.includes('Alt'),
    shift: parts.includes('Shift'),
  };
};

test.each([
  ...['F5', 'F12', 'Ctrl+KeyR', 'Ctrl+Shift+KeyR', 'Ctrl+Shift+KeyI', 'Ctrl+Equal', 'Ctrl+Shift+Numpad0'].map(
    (pressed) => ({ pressed, platform: 'linux', blocked: true }),
  ),
  ...['Ctrl+Alt+KeyR', 'Ctrl+KeyI', 'KeyR', 'Equal'].map((pressed) => ({ pressed, platform: 'linux', blocked: false })),
  ...['Meta+KeyR', 'Meta+Alt+KeyJ'].map((pressed) => ({ pressed, platform: 'darwin', blocked: true })),
  { pressed: 'Ctrl+KeyR', platform: 'darwin', blocked: false },
])('$pressed on $platform is blocked: $blocked', ({ pressed, platform, blocked }) => {
  expect(isBlockedProductionShortcut(key(pressed), platform)).toBe(blocked);
  // Only pressing a key is blocked. Its release passes even for a blocked shortcut.
  expect(isBlockedProductionShortcut({ ...key(pressed), type: 'keyup' }, platform)).toBe(false);
});

test('shortcuts are blocked in other keyboard layouts, too', () => {
  // The key reports a Cyrillic letter here, but the code is still `KeyR`, and the code decides.
  expect(isBlockedProductionShortcut({ ...key('Ctrl+KeyR'), key: 'п' }, 'linux')).toBe(true);
});
