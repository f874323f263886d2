/**
 * Defines the settings of the teleprompter with their themes, limits and usual values.
 * `normalizeSettings` accepts fields of any type and returns a complete, valid set: numbers go
 * through `within`, and other unusable values fall back to a default. Callers can therefore pass
 * stored data without checking it first.
 */
export type Direction = 'ltr' | 'rtl';

export const THEMES = [
  { id: 'classic', name: 'Classic', text: '#f8fafc', background: '#05060a' },
  { id: 'amber', name: 'Amber', text: '#f5b942', background: '#05060a' },
  { id: 'green', name: 'Green', text: '#33d17a', background: '#05060a' },
  { id: 'soft', name: 'Soft', text: '#e9e4ff', background: '#161922' },
  { id: 'paper', name: 'Paper', text: '#10131b', background: '#f8fafc' },
] as const;
/**
 * Follows from the list, so a new theme there extends the type as well.
 */
export type ThemeId = (typeof THEMES)[number]['id'];
/**
 * An unknown id gives the first theme, so the order of the list decides the default.
 */
export const themeOf = (id: unknown) => THEMES.find((theme) => theme.id === id) ?? THEMES[0];

export type TeleprompterSettings = {
  speed: number;
  fontSize: number;
  lineHeight: number;
  /** For the glass in front of a camera, which mirrors the text again. */
  mirror: boolean;
  direction: 'auto' | Direction;
  theme: ThemeId;
};

export const LIMITS = {
  speed: { min: 1, max: 20, usual: 6, step: 1 },
  fontSize: { min: 18, max: 96, usual: 40, step: 1 },
  lineHeight: { min: 1.1, max: 2.4, usual: 1.6, step: 0.1 },
} as const;

/**
 * Anything but a finite number gives the usual value; a number is limited first and then rounded
 * to a step. A line height of 1.68 becomes 17 steps, and `toFixed` turns 1.7000000000000002 into
 * 1.7.
 */
const within = (name: keyof typeof LIMITS, value: unknown): number => {
  const { min, max, usual, step } = LIMITS[name];
  if (typeof value !== 'number' || !Number.isFinite(value)) return usual;
  const steps = Math.round(Math.min(max, Math.max(min, value)) / step);
  return Number((steps * step).toFixed(1));
};

export const normalizeSettings = (
  given: Partial<Record<keyof TeleprompterSettings, unknown>>,
): TeleprompterSettings => ({
  speed: within('speed', given.speed),
  fontSize: within('fontSize', given.fontSize),
  lineHeight: within('lineHeight', given.lineHeight),
  mirror: given.mirror === true,
  direction: given.direction === 'ltr' || given.direction === 'rtl' ? given.direction : 'auto',
  theme: themeOf(given.theme).id,
});

/** The speed on the operator's panel. On the larger presenter screen, the text moves faster to match. */
export const pixelsPerSecond = (speed: number): number => speed * 6;
