/** Reads typed text, whatever keyboard or alphabet the operator uses. */

const DIGIT = /\p{Nd}/u;

/** In Unicode, the ten digits of each script follow one another, so the ones before a digit give its value. */
const figureOf = (digit: string): string => {
  const code = digit.codePointAt(0) ?? 0;
  let value = 0;
  while (value < 9 && DIGIT.test(String.fromCodePoint(code - value - 1))) value += 1;
  return String(value);
};

/** Turns "۱۲۳۴" and "１２３４" into "1234", and full-width punctuation into plain punctuation. */
export const withPlainDigits = (text: string): string => text.normalize('NFKC').replace(/\p{Nd}/gu, figureOf);

/** A form of the text for searching: without accents, vowel signs, capitals and curly apostrophes. */
export const searchable = (text: string): string =>
  text.normalize('NFKD').replace(/\p{M}/gu, '').replaceAll('’', "'").toLowerCase();
