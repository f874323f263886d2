/*
 * Checks how saved text styles are read, and the text helpers that go with them, through the
 * folder's index. The style tables feed one stored value at a time and compare the whole style, so
 * a field that disturbs another one fails too. The box tests pass the result of one call into the
 * next, because a raised text carries the place to which it returns.
 */
import { expect, test } from 'vitest';
import {
  defaultTextBox,
  defaultTextStyle,
  nextTextSourceName,
  normalizeTextContent,
  normalizeTextStyle,
  rescaleFontSize,
  type TextStyle,
  textBoxOfHeight,
  textSourceIsMeaningful,
  textSourceLabel,
} from '.';

// None of these holds a style field, so each field falls back by itself.
test.each([undefined, null, 'bold', 7, []])('a style of %o is the default one', (value) => {
  expect(normalizeTextStyle(value)).toEqual(defaultTextStyle());
});

// Numbers outside their range move to the nearest limit, while unreadable ones give the default.
// Null counts as 0, so a font size becomes 8 and an opacity 0. '0x20' is refused, although Number
// would read it as 32.
test.each<[field: keyof TextStyle, stored: unknown, expected: unknown]>([
  ['fontSize', 7, 8],
  ['fontSize', 401, 400],
  ['fontSize', 63.5, 64],
  ['fontSize', ' 72 ', 72],
  ['fontSize', null, 8],
  ['fontSize', '0x20', 64],
  ['fontSize', 'large', 64],
  ['fontWeight', 650, 650],
  ['fontWeight', 50, 100],
  ['lineHeight', 0.5, 0.7],
  ['lineHeight', 1.234, 1.23],
  ['letterSpacing', 2.25, 2.3],
  ['letterSpacing', -50, -40],
  ['opacity', 1.5, 1],
  ['opacity', null, 0],
  ['color', '#FFF', '#fff'],
  ['color', '#11223344', '#11223344'],
  ['color', 'rgba(1, 2, 3, .5)', 'rgba(1, 2, 3, .5)'],
  ['color', 'red', '#ffffff'],
  ['color', '#1234', '#ffffff'],
  ['color', 'hsl(1, 2%, 3%)', '#ffffff'],
  ['italic', 'true', false],
  ['align', 'justify', 'left'],
  ['fontFamily', '  ', 'Inter'],
])('a stored %s of %o becomes %o', (field, stored, expected) => {
  // The stray key must not survive, or the comparison below would fail.
  const style = normalizeTextStyle({ [field]: stored, stray: 1 });
  expect(style).toEqual({ ...defaultTextStyle(), [field]: expected });
});

test('text content has one kind of line break, no tabs, and a maximum length', () => {
  expect(normalizeTextContent('a\r\nb\rc\td')).toBe('a\nb\nc    d');
  expect(normalizeTextContent('a'.repeat(5000))).toHaveLength(4000);
});

test('a new text has a free name and a place in the lower part of the frame', () => {
  expect(nextTextSourceName(['Text 1', ' Text 3 '])).toBe('Text 2');
  // The width is 960 × 0.62 = 595.2, so 595, and x is 365 / 2 = 182.5, rounded to 183.
  expect(defaultTextBox(960, 540)).toEqual({ x: 183, y: 356, w: 595, h: 97 });
  expect(defaultTextBox(540, 960)).toEqual({ x: 103, y: 634, w: 335, h: 173 });
  expect(rescaleFontSize(64, 100, 50)).toBe(32);
});

// In the first case the lowest y that fits is 540 - 231 = 309, which is above 356.
test.each([
  ['moves up before it leaves the frame', { y: 356, h: 97 }, 231, 309],
  ['keeps its first line if it is taller than the frame', { y: 356, h: 97 }, 700, 0],
  ['stays where there is room', { y: 100, h: 77 }, 231, 100],
  ['stays where it was put, half outside', { y: 500, h: 77 }, 154, 500],
])('a text that gets more lines %s, and returns with fewer', (_what, before, h, y) => {
  const text = { x: 183, w: 595, ...before };
  const frame = { width: 960, height: 540 };
  const higher = textBoxOfHeight(text, h, frame);
  expect(higher).toMatchObject({ x: 183, w: 595, y, h });
  // The raised box remembers 356 as its first line, and at the old height there is room for it
  // again.
  expect(textBoxOfHeight(higher, before.h, frame)).toEqual({ ...text, raisedFrom: undefined });
});

test('only an untouched text is dropped without asking', () => {
  const style = defaultTextStyle();
  expect(textSourceIsMeaningful({ content: ' \n', style })).toBe(false);
  expect(textSourceIsMeaningful({ content: '', style: { ...style, opacity: 0.9 } })).toBe(true);
});

// Of 50 letters 41 stay, and the ellipsis is the 42nd character.
test.each([
  ['  ', 'Text · empty'],
  ['Welcome', 'Text · \u2068Welcome\u2069'],
  [`${'a'.repeat(50)}\nb\nc`, `Text · \u2068${'a'.repeat(41)}…\u2069 (+2)`],
])('%o is listed as %o', (content, label) => {
  expect(textSourceLabel(content)).toBe(label);
});
