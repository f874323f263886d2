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

/** Keys that would reload the page in the middle of a broadcast, open its insides or zoom the whole Studio. */
export const isBlockedProductionShortcut = (event: ShortcutEvent, platform: string): boolean => {
  const { type, key, code, control, meta, alt, shift } = event;
  if (type !== 'keydown') return false;
  const isMac = platform === 'darwin';
  const primary = isMac ? meta : control;
  // The physical key, so that another keyboard layout does not open a way around.
  const letter = code.match(/^Key([A-Z])$/)?.[1] ?? key.toUpperCase();
  const inspects = ['I', 'J', 'C'].includes(letter);

  if (key === 'F5' || code === 'F5' || key === 'F12' || code === 'F12') return true;
  if (isMac && meta && alt && inspects) return true;
  if (!primary || alt) return false;
  return letter === 'R' || (shift && inspects) || ZOOM_CODES.has(code);
};
