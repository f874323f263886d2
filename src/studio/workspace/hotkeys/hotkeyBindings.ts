/*
 * Keeps the shortcuts in localStorage as a map from action id to combination, where an empty
 * string means that the action has no keys. Loading starts from the defaults and lays the stored
 * choices over them. If nothing is stored under the current key, it converts what the former key
 * holds. Saving writes the whole map and then sends an event on the window, on which the running
 * shortcuts load their bindings again.
 */
import {
  defaultHotkeyBindings,
  type HotkeyAction,
  type HotkeyActionId,
  type HotkeyBindings,
  hotkeyActions,
  listHotkeyActions,
} from './hotkeyActions';

export const HOTKEYS_KEY = 'varnelo.studio.hotkeys.v2';
const FORMER_KEY = 'varnelo.studio.hotkeys.v1';
export const HOTKEYS_CHANGED = 'varnelo:studio-hotkeys-changed';

/** An earlier version saved these defaults for everybody, so only other values were somebody's choice. */
const FORMER_DEFAULTS: Partial<HotkeyBindings> = {
  'take-cut': 'Ctrl+Alt+C',
  'take-fade': 'Ctrl+Alt+F',
  'capture-snapshot': 'Ctrl+Alt+S',
  'toggle-recording': 'Ctrl+Alt+R',
  'toggle-vero': '',
  'previous-scene': 'Ctrl+Alt+ArrowUp',
  'next-scene': 'Ctrl+Alt+ArrowDown',
  'toggle-camera': 'Ctrl+Alt+V',
  'toggle-microphone': 'Ctrl+Alt+M',
  'clear-selection': 'Escape',
  'toggle-sources-panel': 'Ctrl+Shift+1',
  'toggle-scenes-panel': 'Ctrl+Shift+2',
  'toggle-audio-panel': 'Ctrl+Shift+3',
  'toggle-chat-panel': 'Ctrl+Shift+4',
  'toggle-destinations-panel': 'Ctrl+Shift+5',
  'popout-preview': 'Ctrl+Shift+7',
  'popout-program': 'Ctrl+Shift+8',
  'open-settings': 'Ctrl+Alt+K',
};

/**
 * The position of a character is its digit on a US keyboard: "!" is at index 1, so "Ctrl+Shift+!"
 * becomes "Ctrl+Shift+1".
 */
const SHIFTED_DIGITS = ')!@#$%^&*(';

/** Earlier versions stored the typed character, not the key. */
const readFormerCombination = (combination: string): string => {
  const pieces = combination.split('+');
  const key = pieces.pop() ?? '';
  const named = { Esc: 'Escape', ' ': 'Space' }[key];
  if (named || key.length > 1) return [...pieces, named ?? key].join('+');
  // The check for an empty key matters, because `indexOf('')` is 0 and would turn a missing key
  // into the digit 0.
  const digit = key ? SHIFTED_DIGITS.indexOf(key) : -1;
  if (digit >= 0) return [...pieces, digit].join('+');
  // Printable ASCII is kept in upper case. Another character, such as "ж", does not tell which key
  // was meant, so the action ends up without keys.
  return /^[!-~]$/.test(key) ? [...pieces, key.toUpperCase()].join('+') : '';
};

/** Reads stored bindings. Earlier versions called one action "toggle-live". */
const storedBindings = (text: string): Partial<HotkeyBindings> => {
  const stored = (JSON.parse(text || '{}') ?? {}) as Record<string, unknown>;
  // The spread comes last, so a stored "toggle-vero" wins over the earlier name. Below, unknown
  // ids and values that are not strings drop out.
  const read: Record<string, unknown> = { 'toggle-vero': stored['toggle-live'], ...stored };
  return Object.fromEntries(
    hotkeyActions.flatMap(({ id }) => (typeof read[id] === 'string' ? [[id, read[id]]] : [])),
  ) as Partial<HotkeyBindings>;
};

/** If the operator has given the keys of a default to another action, the default loses them. */
const clearShadowedDefaults = (bindings: HotkeyBindings): HotkeyBindings => {
  // If "take-fade" was given "Ctrl+Alt+P", the default of "take-cut", then "take-cut" is cleared.
  // Two choices that clash are both kept.
  const chosen = new Set(
    hotkeyActions.filter(({ id, defaultBinding }) => bindings[id] !== defaultBinding).map(({ id }) => bindings[id]),
  );
  const cleared = { ...bindings };
  for (const { id, defaultBinding } of hotkeyActions)
    if (bindings[id] === defaultBinding && chosen.has(defaultBinding)) cleared[id] = '';
  return cleared;
};

export const loadHotkeyBindings = (): HotkeyBindings => {
  const bindings = defaultHotkeyBindings();
  if (typeof window === 'undefined') return bindings;
  try {
    const stored = localStorage.getItem(HOTKEYS_KEY);
    // Current bindings are taken as they are, even with two actions on the same keys. Actions that
    // are not stored get their default.
    if (stored !== null) return { ...bindings, ...storedBindings(stored) };
    for (const [id, combination] of Object.entries(storedBindings(localStorage.getItem(FORMER_KEY) ?? '')))
      if (combination !== FORMER_DEFAULTS[id as HotkeyActionId])
        bindings[id as HotkeyActionId] = readFormerCombination(combination);
  } catch {
    // Unreadable bindings are replaced by the defaults.
  }
  return clearShadowedDefaults(bindings);
};

export const saveHotkeyBindings = (bindings: HotkeyBindings): void => {
  if (typeof window === 'undefined') return;
  try {
    localStorage.setItem(HOTKEYS_KEY, JSON.stringify(bindings));
  } catch {
    // They then last until the window closes.
  }
  // The browser sends `storage` only to other windows, so this one needs an event of its own.
  window.dispatchEvent(new Event(HOTKEYS_CHANGED));
};

export const resetHotkeyBindings = (): HotkeyBindings => {
  const bindings = defaultHotkeyBindings();
  // Writes the defaults out instead of removing the entry; without an entry, the next load would
  // convert the former bindings again.
  saveHotkeyBindings(bindings);
  return bindings;
};

/** The other action that already has these keys. */
export const hotkeyConflict = (
  bindings: HotkeyBindings,
  actionId: HotkeyActionId,
  combination: string,
): HotkeyAction | undefined => listHotkeyActions().find(({ id }) => id !== actionId && bindings[id] === combination);
