import type { Direction, TeleprompterSettings } from './settings';

/** Hebrew, Arabic and their neighbours, without their digits. */
const RIGHT_TO_LEFT = /[\u0591-\u05f4\u0600-\u065f\u066d-\u06ef\u06fa-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/;
const LETTER = new RegExp(`${RIGHT_TO_LEFT.source}|\\p{L}`, 'u');

/** The first letter decides. */
const detectDirection = (text: string, fallback: Direction = 'ltr'): Direction => {
  const letter = LETTER.exec(text)?.[0];
  if (!letter) return fallback;
  return RIGHT_TO_LEFT.test(letter) ? 'rtl' : 'ltr';
};

export const resolveDirection = (direction: TeleprompterSettings['direction'], text: string): Direction =>
  direction === 'auto' ? detectDirection(text) : direction;

export type ScriptLine = { text: string; direction: Direction };

/** A line without letters has the direction of the whole script. */
export const splitLines = (text: string, direction: TeleprompterSettings['direction']): ScriptLine[] => {
  const whole = resolveDirection(direction, text);
  return text
    .split('\n')
    .map((line) => ({ text: line, direction: direction === 'auto' ? detectDirection(line, whole) : whole }));
};
