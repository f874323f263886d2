import { type Box, normalizeTextContent, solidBox, type TextStyle } from '../composition';
import { detectTextDirection, type TextDirection } from './textDirection';

/** The drawn width of a text in the current font, letter spacing included. */
export type MeasureText = (text: string) => number;

export type TextLine = { text: string; direction: TextDirection; x: number; y: number; width: number };
export type TextLayout = { lines: TextLine[]; background?: Box; textWidth: number; textHeight: number };

/** From the top of a line to its baseline, in line heights. */
const BASELINE = 0.8;

const PLAIN_NAME = /^[a-z_][\w-]*$/i;
const quoted = (family: string): string => (PLAIN_NAME.test(family) ? family : `"${family.replace(/["\\]/g, '\\$&')}"`);

export const textFontString = ({ italic, fontWeight, fontSize, fontFamily }: TextStyle): string =>
  `${italic ? 'italic ' : ''}${fontWeight} ${Math.max(1, fontSize)}px ${quoted(fontFamily)}, sans-serif`;

export const textLineHeight = ({ fontSize, lineHeight }: TextStyle): number => Math.max(1, fontSize * lineHeight);

/** Words with the spaces after them. A line may not break at a no-break space. */
const WORDS = /(?:\S|[\u00a0\u202f])+[^\S\u00a0\u202f]*/g;
const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** Closing marks never begin a line, and opening marks never end one. */
const CLOSING_MARKS = /^[\p{Pe}\p{Pf}\p{Pd}\p{Po}]+$/u;
const OPENING_MARKS = /^[\p{Ps}\p{Pi}]+$/u;

/** The words of a text without spaces, such as Chinese or Thai, each with its punctuation. */
const wordsWithin = (text: string): string[] => {
  const found: string[] = [];
  let opening = '';
  for (const { segment } of words.segment(text)) {
    const last = found.length - 1;
    if (OPENING_MARKS.test(segment)) opening += segment;
    else if (CLOSING_MARKS.test(segment) && last >= 0 && !opening) found[last] += segment;
    else {
      found.push(opening + segment);
      opening = '';
    }
  }
  return opening ? [...found, opening] : found;
};

/** Puts as many parts into each line as fit. A part that is too wide by itself is broken by `breakPart`. */
const fillLines = (
  parts: Iterable<string>,
  fits: (text: string) => boolean,
  breakPart: (part: string) => string[],
): string[] => {
  const lines: string[] = [];
  let line = '';
  for (const part of parts) {
    if (line && !fits(line + part)) {
      lines.push(line);
      line = '';
    }
    const pieces = line || fits(part) ? [line + part] : breakPart(part);
    lines.push(...pieces.slice(0, -1));
    line = pieces.at(-1) ?? '';
  }
  return [...lines, line];
};

/**
 * Breaks text that is wider than its box: between words if possible, otherwise between letters as a reader sees them.
 */
const breakWord = (word: string, fits: (text: string) => boolean): string[] => {
  if (fits(word)) return [word];
  const breakLetters = (part: string) =>
    fillLines(
      Array.from(letters.segment(part), ({ segment }) => segment),
      fits,
      (letter) => [letter],
    );
  return fillLines(wordsWithin(word), fits, breakLetters);
};

const wrapParagraph = (paragraph: string, fits: (text: string) => boolean): string[] => {
  const lines: string[] = [];
  let line = '';
  for (const word of paragraph.match(WORDS) ?? []) {
    if (line && !fits((line + word).trimEnd())) {
      lines.push(...breakWord(line.trimEnd(), fits));
      line = '';
    }
    line += word;
  }
  return [...lines, ...breakWord(line.trimEnd(), fits)];
};

export const wrapTextLines = (content: unknown, maxWidth: number, measure: MeasureText): string[] => {
  const text = normalizeTextContent(content);
  if (!text) return [];
  const paragraphs = text.split('\n');
  if (!(Number.isFinite(maxWidth) && maxWidth > 0)) return paragraphs;
  return paragraphs.flatMap((paragraph) => wrapParagraph(paragraph, (piece) => measure(piece) <= maxWidth));
};

type Block = { content: unknown; style: TextStyle; box: Box; measure: MeasureText };

/**
 * Places the lines of a text in its box. It always works in design units, whatever the size of the output, so that
 * lines break in the same places in the editor and on air.
 */
export const layoutTextBlock = ({ content, style, box, measure }: Block): TextLayout => {
  const { x, y, w, h } = solidBox(box);
  const hasPlate = style.backgroundOpacity > 0;
  const padding = hasPlate ? style.backgroundPadding : 0;
  const room = Math.max(1, w - 2 * padding);
  const lineHeight = textLineHeight(style);
  const free = { left: 0, center: 0.5, right: 1 }[style.align] ?? 0;
  const written = normalizeTextContent(content);
  const whole = detectTextDirection(written);
  /** Each paragraph has the direction of its own first letter. A paragraph without letters follows the whole text. */
  const wrap = (paragraph: string) => {
    const direction = style.direction === 'auto' ? detectTextDirection(paragraph, whole) : style.direction;
    const wrapped = wrapTextLines(paragraph, room, measure);
    return (wrapped.length > 0 ? wrapped : ['']).map((text) => ({ text, direction }));
  };
  const wrapped = written ? written.split('\n').flatMap(wrap) : [];
  const lines = wrapped.map((line, index) => {
    const width = measure(line.text);
    return { ...line, width, x: x + padding + (room - width) * free, y: y + padding + lineHeight * (index + BASELINE) };
  });
  const textHeight = lines.length * lineHeight;
  return {
    lines,
    textHeight,
    textWidth: Math.max(0, ...lines.map(({ width }) => width)),
    ...(hasPlate && { background: { x, y, w, h: Math.min(h, textHeight + 2 * padding) } }),
  };
};

/** The height that a box needs for its text. */
export const textBoxHeight = ({ textHeight }: TextLayout, style: TextStyle): number => {
  const padding = style.backgroundOpacity > 0 ? style.backgroundPadding : 0;
  return Math.max(1, Math.round(textHeight + 2 * padding));
};
