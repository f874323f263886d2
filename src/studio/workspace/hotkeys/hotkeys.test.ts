/*
 * Follows shortcuts from the key press to the action. The first tests turn presses into
 * combinations and labels, and check which combinations may be bound. The next ones load stored
 * bindings through a stubbed localStorage. The last ones resolve presses in different situations
 * and follow the key of TAKE through a row of events, where each step depends on the state left by
 * the one before. No DOM is needed: presses are plain objects, and the page is a bare
 * `EventTarget`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { defaultHotkeyBindings, type HotkeyActionId } from './hotkeyActions';
import { hotkeyConflict, loadHotkeyBindings } from './hotkeyBindings';
import { hotkeyComboOf, hotkeyDisplayLabel, isBindableHotkey, reservedShortcutReason } from './hotkeyCombination';
import { type HotkeyContext, type HotkeyPress, resolveHotkeyAction } from './resolveHotkey';
import { followTakeKey } from './takeKey';

afterEach(() => {
  // `load` replaces `window` and `localStorage`; without this, later tests would still see its
  // stored bindings.
  vi.unstubAllGlobals();
});

/** A press of a key with "Ctrl+Alt", as browsers report it. */
const pressed = (held: string, code: string, key = ''): HotkeyPress => ({
  code,
  key,
  ctrlKey: held.includes('Ctrl'),
  altKey: held.includes('Alt'),
  shiftKey: held.includes('Shift'),
  metaKey: held.includes('Meta'),
  repeat: false,
  isComposing: false,
});

// The rows cover the ways a key gets its name: by place for "з" on `KeyP`, by the typed letter for
// "m" on `Semicolon`, and by the upper-case character for "ä", whose code has no entry. "Alt+Ctrl"
// comes out as "Ctrl+Alt", and a modifier alone gives an empty combination.
test.each([
  { press: pressed('Ctrl+Alt', 'KeyP', 'з'), combination: 'Ctrl+Alt+P', label: 'Ctrl+Alt+P', macLabel: '⌘⌥P' },
  { press: pressed('Ctrl+Alt', 'Semicolon', 'm'), combination: 'Ctrl+Alt+M', label: 'Ctrl+Alt+M', macLabel: '⌘⌥M' },
  { press: pressed('Ctrl+Shift', 'Digit1', '!'), combination: 'Ctrl+Shift+1', label: 'Ctrl+Shift+1', macLabel: '⌘⇧1' },
  {
    press: pressed('Alt+Ctrl', 'PageUp'),
    combination: 'Ctrl+Alt+PageUp',
    label: 'Ctrl+Alt+Page Up',
    macLabel: '⌘⌥Page Up',
  },
  { press: pressed('Ctrl', 'NumpadAdd', '+'), combination: 'Ctrl+Num+', label: 'Ctrl+Num+', macLabel: '⌘Num+' },
  { press: pressed('Meta', 'KeyK', 'k'), combination: 'Meta+K', label: 'Win+K', macLabel: '⌃K' },
  { press: pressed('', 'IntlRo', 'ä'), combination: 'Ä', label: 'Ä', macLabel: 'Ä' },
  { press: pressed('Ctrl', 'ControlLeft', 'Control'), combination: '', label: '', macLabel: '' },
])('$combination', ({ press, combination, label, macLabel }) => {
  // The platform is passed in, so the result does not depend on the machine that runs the tests.
  expect(hotkeyComboOf(press, false)).toBe(combination);
  expect([hotkeyDisplayLabel(combination, false), hotkeyDisplayLabel(combination, true)]).toEqual([label, macLabel]);
});

test('on macOS the Command key is the first modifier', () => {
  // The press has `metaKey` and no `ctrlKey`, yet gives "Ctrl"; with `false` it would be
  // "Alt+Meta+P".
  expect(hotkeyComboOf(pressed('Meta+Alt', 'KeyP', 'p'), true)).toBe('Ctrl+Alt+P');
});

test('keys that are typed or reserved are no shortcuts', () => {
  // The first five lack a key or a modifier; the last two have a modifier but no key behind it.
  // "Num+" is a key of its own, not a modifier with a plus.
  const refused = ['', 'A', 'Enter', 'Num5', 'Num+', 'Ctrl', 'Ctrl+'];
  const bindable = ['F7', 'Escape', 'Delete', 'Shift+A', 'Ctrl+Num+'];
  // One comparison checks both lists, because `filter` keeps the order and lets only the bindable
  // ones through.
  expect([...refused, ...bindable].filter(isBindableHotkey)).toEqual(bindable);
  expect(reservedShortcutReason('Ctrl+Q')).toBe('Ctrl+Q closes Studio.');
  expect(reservedShortcutReason('Ctrl+Alt+P')).toBe('');
});

/**
 * Loads bindings from a fake storage, whose entries are named by the end of their key, "v1" or
 * "v2", and returns just those that differ from the defaults. An empty object will do for
 * `window`, because the loader only asks whether it exists.
 */
const load = (stored: Record<string, unknown>) => {
  vi.stubGlobal('window', {});
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => {
      const held = stored[key.replace('varnelo.studio.hotkeys.', '')];
      // A string is handed over raw, so that a row can hold broken JSON. Other values are
      // serialized, and a missing entry gives null, as in a real localStorage.
      return held === undefined || typeof held === 'string' ? (held ?? null) : JSON.stringify(held);
    },
  });
  const defaults = defaultHotkeyBindings();
  return Object.fromEntries(
    Object.entries(loadHotkeyBindings()).filter(([id, combination]) => defaults[id as HotkeyActionId] !== combination),
  );
};

// The same choice for "take-fade" appears under both keys. From "v2" it leaves "take-cut" alone,
// though both then have "Ctrl+Alt+P"; from "v1" it clears "take-cut". In the last row,
// "Ctrl+Shift+!" is first read as "Ctrl+Shift+1" and then takes those keys from
// "toggle-sources-panel".
test.each([
  { name: 'nothing stored', stored: {}, changed: {} },
  { name: 'broken text', stored: { v2: '{"take' }, changed: {} },
  {
    name: 'own choices, as they are',
    stored: { v2: { 'take-fade': 'Ctrl+Alt+P' } },
    changed: { 'take-fade': 'Ctrl+Alt+P' },
  },
  { name: 'the earlier name of an action', stored: { v2: { 'toggle-live': 'F9' } }, changed: { 'toggle-vero': 'F9' } },
  {
    name: 'a former choice that takes a new default',
    stored: { v1: { 'take-fade': 'Ctrl+Alt+P' } },
    changed: { 'take-fade': 'Ctrl+Alt+P', 'take-cut': '' },
  },
  {
    name: 'former defaults',
    stored: { v1: { 'take-cut': 'Ctrl+Alt+C', 'previous-scene': 'Ctrl+Alt+ArrowUp' } },
    changed: {},
  },
  {
    name: 'former spellings',
    stored: { v1: { 'take-cut': 'Ctrl+Shift+!', 'take-fade': 'Ctrl+Esc', 'next-scene': 'Ctrl+ж' } },
    changed: { 'take-cut': 'Ctrl+Shift+1', 'toggle-sources-panel': '', 'take-fade': 'Ctrl+Escape', 'next-scene': '' },
  },
])('stored shortcuts: $name', ({ stored, changed }) => {
  expect(load(stored)).toEqual(changed);
});

/**
 * The situation in which nothing holds a shortcut back. Each row below names only what differs
 * from it.
 */
const free: HotkeyContext = { editableTarget: false, modalOpen: false, mac: false };
const cut = pressed('Ctrl+Alt', 'KeyP', 'p');
const escapeKey = pressed('', 'Escape', 'Escape');
const copy = pressed('Ctrl', 'KeyC', 'c');
const settings = pressed('Ctrl+Alt', 'KeyK', 'k');
// With Shift held, "Ctrl+Alt+Shift+P" has no action, so the search is repeated without Shift and
// finds "take-cut"; "K" fails there, because only keys of the show get that second chance. In the
// row with the input method, `key` is "Process", and the name "P" comes from `KeyP`.
test.each([
  { name: 'a shortcut', press: cut, context: {}, action: 'take-cut' },
  { name: 'a key that is held', press: { ...cut, repeat: true }, context: {}, action: undefined },
  {
    name: 'TAKE while a colleague holds Shift',
    press: pressed('Ctrl+Alt+Shift', 'KeyP', 'P'),
    context: { editableTarget: true },
    action: 'take-cut',
  },
  { name: 'another key with Shift', press: pressed('Ctrl+Alt+Shift', 'KeyK', 'K'), context: {}, action: undefined },
  { name: 'while somebody types', press: cut, context: { editableTarget: true }, action: 'take-cut' },
  {
    name: 'while somebody types Japanese',
    press: { ...cut, key: 'Process', isComposing: true },
    context: { editableTarget: true },
    action: 'take-cut',
  },
  { name: 'a key of the input method', press: { ...copy, isComposing: true }, context: {}, action: undefined },
  {
    name: 'what AltGr types',
    press: { ...cut, getModifierState: () => true },
    context: { editableTarget: true },
    action: undefined,
  },
  { name: 'in a field that has text of its own', press: copy, context: { editableTarget: true }, action: undefined },
  { name: 'under a dialog', press: cut, context: { modalOpen: true }, action: 'take-cut' },
  { name: 'Settings, under a dialog', press: settings, context: { modalOpen: true }, action: undefined },
  { name: 'copying, while Preview is hidden', press: copy, context: { canvasHidden: true }, action: undefined },
  { name: 'Escape', press: escapeKey, context: {}, action: 'clear-selection' },
  { name: 'Escape with an open menu', press: escapeKey, context: { escapeLayerOpen: true }, action: undefined },
  { name: 'copying the source', press: copy, context: {}, action: 'edit-copy' },
  { name: 'copying selected text', press: copy, context: { textSelected: true }, action: undefined },
])('$name runs $action', ({ press, context, action }) => {
  expect(resolveHotkeyAction(press, defaultHotkeyBindings(), { ...free, ...context })).toBe(action);
});

test('if two actions have the same keys, the first one runs, and the conflict names the other', () => {
  const bindings = { ...defaultHotkeyBindings(), 'take-fade': 'Ctrl+Alt+P' };
  // The search stops at the first match in the order of the action list.
  expect(resolveHotkeyAction(cut, bindings, free)).toBe('take-cut');
  // The action being edited is skipped, so it never conflicts with itself.
  expect(hotkeyConflict(bindings, 'take-fade', 'Ctrl+Alt+P')?.label).toBe('Cut to Vero');
});

test('while the pedal for TAKE is down, what a colleague types runs no other shortcut', () => {
  const page = new EventTarget();
  const mayRun = followTakeKey(page, new AbortController().signal);
  const type = pressed('Ctrl+Alt', 'KeyM', 'm');
  // A plain event with the two fields that the listener reads. Ctrl counts as still held unless a
  // step says otherwise.
  const release = (code: string, ctrlKey = true) =>
    page.dispatchEvent(Object.assign(new Event('keyup'), { code, ctrlKey }));
  // The order matters: the first call remembers `KeyP` as held, and so the second is refused.
  expect([mayRun(cut, 'take-cut'), mayRun(type, 'toggle-microphone')]).toEqual([true, false]);
  // Another key going up does not end the hold while Ctrl is down.
  release('KeyM');
  expect(mayRun(type, 'toggle-microphone')).toBe(false);
  release('KeyP');
  // The second call holds `KeyP` again, which sets up the next step: without the blur, the
  // microphone would be refused.
  expect([mayRun(type, 'toggle-microphone'), mayRun(cut, 'take-cut')]).toEqual([true, true]);
  // The window has lost the focus, and does not learn that the key is up.
  page.dispatchEvent(new Event('blur'));
  // Ends with `KeyP` held once more, for the release of Ctrl below.
  expect([mayRun(type, 'toggle-microphone'), mayRun(cut, 'take-cut')]).toEqual([true, true]);
  // An input method has kept the key for itself.
  release('ControlLeft', false);
  // This press still has Ctrl, so it passes because the hold was cleared, not because Ctrl is
  // missing.
  expect(mayRun(type, 'toggle-microphone')).toBe(true);
});
