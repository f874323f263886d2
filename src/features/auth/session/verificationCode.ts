import { withPlainDigits } from '../../../typedText';

export const CODE_LENGTH = 4;
const digitsOf = (text: string) => withPlainDigits(text).replace(/\D/g, '');

/** The digits of a code, and the index of the box that gets the focus. */
export type CodeEntry = { digits: readonly string[]; focus: number };

export const EMPTY_CODE: readonly string[] = Array(CODE_LENGTH).fill('');

/** Fills all boxes from pasted text, or from the browser's autofill. */
export const fillCode = (text: string): CodeEntry => {
  const found = digitsOf(text).slice(0, CODE_LENGTH);
  return {
    digits: EMPTY_CODE.map((_, place) => found[place] ?? ''),
    focus: Math.min(found.length, CODE_LENGTH - 1),
  };
};

export const typeDigit = (digits: readonly string[], place: number, text: string): CodeEntry => {
  const typed = digitsOf(text);
  if (typed.length > 1) return fillCode(typed);
  return { digits: digits.with(place, typed), focus: typed ? Math.min(place + 1, CODE_LENGTH - 1) : place };
};

export const placeAfterKey = (digits: readonly string[], place: number, key: string): number => {
  const isBack = key === 'ArrowLeft' || (key === 'Backspace' && !digits[place]);
  const step = Number(key === 'ArrowRight') - Number(isBack);
  return Math.min(CODE_LENGTH - 1, Math.max(0, place + step));
};
