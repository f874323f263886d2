import type { Marks, Place } from '../place';

/**
 * A long line is measured every so many characters. It wraps unevenly, but not so unevenly that words would be missed.
 */
const CHARACTERS = 80;

/** Measures where the lines are in a view, and in long lines also some words. Each line is one paragraph. */
export const measureMarks = (flow: HTMLElement): Marks => {
  const { top: flowTop, bottom } = flow.getBoundingClientRect();
  const rowHeight = Number.parseFloat(getComputedStyle(flow).lineHeight);
  const isMirrored = flow.closest('.reading--mirrored') !== null;
  const range = document.createRange();
  const marks: { place: Place; top: number }[] = [];

  for (const [line, paragraph] of [...flow.children].entries()) {
    const box = paragraph.getBoundingClientRect();
    const lineTop = box.top - flowTop;
    marks.push({ place: line, top: lineTop });
    const text = paragraph.firstChild;
    const length = text?.nodeValue?.length ?? 0;
    for (let at = CHARACTERS; text && at < length; at += CHARACTERS) {
      range.setStart(text, at);
      range.setEnd(text, at + 1);
      const letter = range.getBoundingClientRect();
      const row = Math.floor((letter.top + letter.height / 2 - box.top) / rowHeight);
      const fromLeft = (letter.left - box.left) / box.width;
      const isFromRight = (getComputedStyle(paragraph).direction === 'rtl') !== isMirrored;
      const top = lineTop + (row + (isFromRight ? 1 - fromLeft : fromLeft)) * rowHeight;
      // If a row has text in both directions, its words do not follow each other.
      marks.push({ place: line + at / length, top: Math.max(top, marks.at(-1)?.top ?? 0) });
    }
  }
  marks.push({ place: flow.children.length, top: bottom - flowTop });
  return marks;
};
