/** What people type and search for, whatever keyboard or alphabet they use. */

const DIGIT = /\p{Nd}/u;

/** Each alphabet has its ten digits one after the other. */
const figureOf = (digit: string): string => {
  const code = digit.codePointAt(0) ?? 0;
  let value = 0;
  while (value < 9 && DIGIT.test(String.fromCodePoint(code - value - 1))) value += 1;
  return String(value);
};

/** "۱۲۳۴" and "１２３４" as "1234", with plain marks between them. */
export const withPlainDigits = (text: string): string => text.normalize('NFKC').replace(/\p{Nd}/gu, figureOf);

/** Two texts that read alike are alike: without accents, capitals and curly apostrophes. */
export const searchable = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replaceAll('’', "'")
    .toLowerCase();
