export type ShortcutEvent = {
  type: string;
  key: string;
  code: string;
  control: boolean;
  meta: boolean;
  alt: boolean;
  shift: boolean;
};

const ZOOM_CODES = new Set(['Equal', 'Minus', 'Digit0', 'NumpadAdd', 'NumpadSubtract', 'Numpad0']);

export const devToolsAllowed = ({ isDev, env }: { isDev: boolean; env: Record<string, string | undefined> }): boolean =>
  isDev || env.VARNELO_ENABLE_DEVTOOLS === '1';

/** True for keys that would reload the page during a broadcast, open the developer tools or zoom the whole Studio. */
export const isBlockedProductionShortcut = (event: ShortcutEvent, platform: string): boolean => {
  const { type, key, code, control, meta, alt, shift } = event;
  if (type !== 'keydown') return false;
  const isMac = platform === 'darwin';
  const primary = isMac ? meta : control;
  // Uses the physical key, so that other keyboard layouts are covered, too.
  const letter = code.match(/^Key([A-Z])$/)?.[1] ?? key.toUpperCase();
  const inspects = ['I', 'J', 'C'].includes(letter);

  if (key === 'F5' || code === 'F5' || key === 'F12' || code === 'F12') return true;
  if (isMac && meta && alt && inspects) return true;
  if (!primary || alt) return false;
  return letter === 'R' || (shift && inspects) || ZOOM_CODES.has(code);
};
