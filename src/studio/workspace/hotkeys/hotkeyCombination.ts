/** Shortcuts are written like "Ctrl+Alt+P". On macOS, "Ctrl" is the Command key. */

const MODIFIERS = ['Ctrl', 'Alt', 'Shift', 'Meta'] as const;
const MODIFIER_KEYS = ['Control', 'Alt', 'Shift', 'Meta', 'AltGraph', 'OS'];
/**
 * Names for keys by their place on a US keyboard. The operators of the number pad get "Num" in
 * front, so "Num+" and "=" stay different shortcuts, while both Enter keys share one name.
 */
const NAMED_CODES: Record<string, string> = {
  Space: 'Space',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Backquote: '`',
  NumpadAdd: 'Num+',
  NumpadSubtract: 'Num-',
  NumpadMultiply: 'Num*',
  NumpadDivide: 'Num/',
  NumpadDecimal: 'Num.',
  NumpadEnter: 'Enter',
};
const OWN_NAME =
  /^(F([1-9]|1\d|2[0-4])|Escape|Enter|Tab|Backspace|Delete|Insert|Home|End|PageUp|PageDown|Arrow(Up|Down|Left|Right)|Pause|ScrollLock|PrintScreen|ContextMenu)$/;

/**
 * The name of the pressed key; empty for a modifier alone. On a keyboard without Latin letters, the same key of a US
 * keyboard counts.
 */
export const hotkeyKeyName = (key: string, code: string): string => {
  if (MODIFIER_KEYS.includes(key) || /^(Control|Alt|Shift|Meta|OS)(Left|Right)$/.test(code)) return '';
  // A typed Latin letter comes before the place of the key: if the key at `Semicolon` types "m",
  // the name is "M".
  if (/^[a-z]$/i.test(key)) return key.toUpperCase();
  // Letters and digits by place. "з" on `KeyP` gives "P", and "!" on `Digit1` gives "1", so Shift
  // does not change the name of a digit.
  const placed = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
  if (placed) return placed[1] ?? placed[2] ?? '';
  if (/^Numpad\d$/.test(code)) return `Num${code.at(-1)}`;
  if (OWN_NAME.test(code)) return code;
  const named = NAMED_CODES[code];
  if (named) return named;
  if (key === ' ') return 'Space';
  if (key === 'Esc') return 'Escape';
  // Counts code points, not UTF-16 units. A single character such as "ä" becomes "Ä", and a longer
  // key name stays as it is.
  return [...key].length === 1 ? key.toLocaleUpperCase() : key;
};

export const isMacPlatform = (): boolean => {
  if (typeof navigator === 'undefined') return false;
  const { userAgentData, platform } = navigator as Navigator & { userAgentData?: { platform?: string } };
  // `userAgentData` does not exist in every browser, and its platform may be empty, hence `||` and
  // the older `platform`.
  return /mac/i.test(userAgentData?.platform || platform || '');
};

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>;

export const hotkeyComboOf = (press: KeyPress, mac = isMacPlatform()): string => {
  const name = hotkeyKeyName(press.key, press.code);
  if (!name) return '';
  // On macOS, Command is written as "Ctrl" and Control as "Meta", so the same stored text fits
  // both platforms.
  const [primary, secondary] = mac ? [press.metaKey, press.ctrlKey] : [press.ctrlKey, press.metaKey];
  // Must have the order of `MODIFIERS`, because the filter matches them by index. The fixed order
  // also lets bindings be compared as plain text: "Alt+Ctrl" cannot occur.
  const held = [primary, press.altKey, press.shiftKey, secondary];
  return [...MODIFIERS.filter((_, index) => held[index]), name].join('+');
};

/** Splits a shortcut. "Ctrl+Num+" ends in the key "Num+", so `split` does not work. */
export const piecesOf = (combination: string): { modifiers: string[]; key: string } => {
  const modifiers: string[] = [];
  let key = combination;
  // Takes one modifier from the front per round. The lookahead demands something after the plus,
  // so "Ctrl+Num+" gives "Ctrl" and the key "Num+", and a bare "Ctrl+" remains whole as the key.
  for (let next = /^(Ctrl|Alt|Shift|Meta)\+(?=.)/.exec(key); next; next = /^(Ctrl|Alt|Shift|Meta)\+(?=.)/.exec(key)) {
    modifiers.push(next[1] ?? '');
    key = key.slice(next[0].length);
  }
  return { modifiers, key };
};

const SHOWN_KEYS: Record<string, string> = {
  PageUp: 'Page Up',
  PageDown: 'Page Down',
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  Escape: 'Esc',
};
const MAC_SYMBOLS: Record<string, string> = { Ctrl: '⌘', Alt: '⌥', Shift: '⇧', Meta: '⌃' };

/**
 * For display only: "Ctrl+Alt+PageUp" becomes "⌘⌥Page Up" on macOS and "Ctrl+Alt+Page Up"
 * elsewhere. Bindings are stored and compared in the unchanged form.
 */
export const hotkeyDisplayLabel = (combination: string, mac = isMacPlatform()): string => {
  if (!combination) return '';
  const { modifiers, key } = piecesOf(combination);
  const shown = SHOWN_KEYS[key] ?? key;
  if (mac) return modifiers.map((modifier) => MAC_SYMBOLS[modifier]).join('') + shown;
  return [...modifiers.map((modifier) => (modifier === 'Meta' ? 'Win' : modifier)), shown].join('+');
};

/** A letter needs a modifier, so that typing never runs an action. */
export const isBindableHotkey = (combination: string): boolean => {
  if (combination === 'Escape' || combination === 'Delete') return true;
  const { modifiers, key } = piecesOf(combination);
  // Refuses combinations that end in a modifier: for "Ctrl+Shift", the key left over is "Shift".
  if (!key || /^(Ctrl|Alt|Shift|Meta)\+?$/.test(key)) return false;
  // Function keys work alone; "Enter" or "Num5" need a modifier.
  return modifiers.length > 0 || /^F([1-9]|1\d|2[0-4])$/.test(key);
};

/**
 * Compared as whole strings, so entries need the modifier order of `hotkeyComboOf`.
 * `isBindableHotkey` does not look here: "F5" passes there and is refused only by
 * `reservedShortcutReason`.
 */
const RESERVED: [combinations: string[], reason: string][] = [
  [['Ctrl+Alt+Delete'], 'Ctrl+Alt+Delete belongs to the system.'],
  [['Alt+F4'], 'Alt+F4 closes the window.'],
  [['Ctrl+W', 'Ctrl+Q'], '{combo} closes Studio.'],
  [['Ctrl+A'], 'Ctrl+A selects text in fields.'],
  [['Ctrl+R', 'Ctrl+Shift+R', 'F5'], '{combo} reloads the page, so Studio keeps it free.'],
  [['F12', 'Ctrl+Shift+I', 'Ctrl+Shift+J', 'Ctrl+Shift+C'], '{combo} is kept for developer tools.'],
  [['Ctrl+=', 'Ctrl+-', 'Ctrl+0'], '{combo} is the page zoom, so Studio keeps it free.'],
];

/** The reason why an action cannot have these keys; empty if it can. */
export const reservedShortcutReason = (combination: string): string => {
  const found = RESERVED.find(([combinations]) => combinations.includes(combination));
  return found ? found[1].replace('{combo}', combination) : '';
};
