import type { TextStyle } from '../composition';

type Ranges = readonly (readonly [first: number, last: number])[];

/** Hebrew and Arabic with their neighbours, presentation forms and supplements. */
const RIGHT_TO_LEFT: Ranges = [
  [0x0590, 0x05ff],
  [0x0600, 0x07bf],
  [0x08a0, 0x08ff],
  [0xfb1d, 0xfdff],
  [0xfe70, 0xfeff],
  [0x10800, 0x10fff],
  [0x1e800, 0x1efff],
];

/** Latin, Greek, Cyrillic, Armenian, Indic and East Asian letters among others. */
const LEFT_TO_RIGHT: Ranges = [
  [0x0041, 0x005a],
  [0x0061, 0x007a],
  [0x00c0, 0x02af],
  [0x0370, 0x058f],
  [0x0900, 0x1fff],
  [0x2c00, 0xd7ff],
];

const isIn = (ranges: Ranges, codePoint: number): boolean =>
  ranges.some(([first, last]) => codePoint >= first && codePoint <= last);

export type TextDirection = 'ltr' | 'rtl';

/** The first letter decides; digits, punctuation and symbols have no direction. */
export const detectTextDirection = (text: string, otherwise: TextDirection = 'ltr'): TextDirection => {
  for (const character of text) {
    const codePoint = character.codePointAt(0) ?? 0;
    if (isIn(RIGHT_TO_LEFT, codePoint)) return 'rtl';
    if (isIn(LEFT_TO_RIGHT, codePoint)) return 'ltr';
  }
  return otherwise;
};

export const resolveTextDirection = ({ direction }: Pick<TextStyle, 'direction'>, content: string): TextDirection =>
  direction === 'ltr' || direction === 'rtl' ? direction : detectTextDirection(content);
