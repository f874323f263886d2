/*
 * Checks how text is wrapped, placed, given a direction and turned into font and color strings,
 * without a canvas. Layout takes its measuring function as an argument, so counting string length
 * serves as the measure and positions can be worked out by hand. One character is thus one design
 * unit wide, whatever the font size.
 */
import { expect, test } from 'vitest';
import { defaultTextStyle, type TextStyle } from '../composition';
import { detectTextDirection } from './textDirection';
import { colorWithAlpha } from './textDrawing';
import { layoutTextBlock, textBoxHeight, textFontString, wrapTextLines } from './textLayout';

/**
 * Counts UTF-16 units, not visible letters: the astronaut emoji is 5 wide, so it overflows a width
 * of 1 and must still stay whole.
 */
const oneEach = (text: string) => text.length;

// In the Chinese case the comma counts with the word before it: 7 + 3 = 10 is over 9, so both move
// down. Without the comma the word would fit, and the comma would begin the next line.
test.each([
  { name: 'between words', content: 'one two  three', width: 8, lines: ['one two', 'three'] },
  { name: 'at line breaks', content: 'a\n\nb\n   \nc', width: 8, lines: ['a', '', 'b', '', 'c'] },
  {
    name: 'within a word that is too long',
    content: 'x'.repeat(25),
    width: 10,
    lines: ['x'.repeat(10), 'x'.repeat(10), 'xxxxx'],
  },
  { name: 'never within a letter', content: '👩‍🚀👩‍🚀', width: 1, lines: ['👩‍🚀', '👩‍🚀'] },
  { name: 'never at a no-break space', content: 'at 5\u00a0pm', width: 5, lines: ['at', '5\u00a0pm'] },
  {
    name: 'between Chinese words, and never before a comma',
    content: '欢迎收看今天的节目，我们马上开始。',
    width: 9,
    lines: ['欢迎收看今天的', '节目，我们马上', '开始。'],
  },
  { name: 'between Thai words', content: 'ยินดีต้อนรับสู่รายการ', width: 14, lines: ['ยินดีต้อนรับ', 'สู่รายการ'] },
  { name: 'nowhere without a width', content: '  one two', width: 0, lines: ['  one two'] },
  { name: 'nowhere without content', content: '', width: 8, lines: [] },
])('lines break $name', ({ content, width, lines }) => {
  expect(wrapTextLines(content, width, oneEach)).toEqual(lines);
});

test('each paragraph has its own direction; one without letters follows the whole text', () => {
  const { lines } = layoutTextBlock({
    content: 'יעל כהן\nTel Aviv (live)\n12:30',
    style: defaultTextStyle(),
    box: { x: 0, y: 0, w: 900, h: 500 },
    measure: oneEach,
  });
  expect(lines.map(({ direction }) => direction)).toEqual(['rtl', 'ltr', 'rtl']);
});

const box = { x: 100, y: 50, w: 200, h: 80 };
/**
 * The content is 90 + 1 + 100 = 191 wide: one line in the full 200, but two in the 180 left by a
 * padding of 10 on both sides.
 */
const layOut = (style: Partial<TextStyle>) =>
  layoutTextBlock({
    content: `${'a'.repeat(90)} ${'b'.repeat(100)}`,
    style: { ...defaultTextStyle(), fontSize: 20, ...style },
    box,
    measure: oneEach,
  });

// Right: 100 + (200 - 191) = 109. Centred on a plate: 110 + (180 - 90) / 2 = 155 and 110 + (180 -
// 100) / 2 = 150.
test.each([
  { name: 'left', style: {}, x: [100], height: 24 },
  { name: 'right', style: { align: 'right' as const }, x: [109], height: 24 },
  { name: 'on a plate', style: { backgroundOpacity: 0.5, backgroundPadding: 10 }, x: [110, 110], height: 68 },
  {
    name: 'in the middle of a plate',
    style: { backgroundOpacity: 0.5, backgroundPadding: 10, align: 'center' as const },
    x: [155, 150],
    height: 68,
  },
])('a text is placed $name', ({ style, x, height }) => {
  const layout = layOut(style);
  expect(layout.lines.map((line) => line.x)).toEqual(x);
  expect(textBoxHeight(layout, { ...defaultTextStyle(), ...style })).toBe(height);
});

test('the background is as high as the text, and never higher than the box', () => {
  const plate = { backgroundOpacity: 0.5, backgroundPadding: 10 };
  expect(layOut(plate).background).toEqual({ ...box, h: 68 });
  // Two lines of 48 plus 20 of padding need 116, which is cut to the box's 80.
  expect(layOut({ ...plate, fontSize: 40 }).background).toEqual(box);
});

test.each([
  ['Inter', '700 64px Inter, sans-serif'],
  ['Times New Roman', '700 64px "Times New Roman", sans-serif'],
  ['3270Medium', '700 64px "3270Medium", sans-serif'],
  ['Say "Hi"', '700 64px "Say \\"Hi\\"", sans-serif'],
])('the font %s is written %s', (fontFamily, font) => {
  expect(textFontString({ ...defaultTextStyle(), fontFamily })).toBe(font);
});

test.each([
  ['שלום world', 'rtl'],
  ['123 Go', 'ltr'],
  ['123 مرحبا', 'rtl'],
  ['123!', 'ltr'],
])('%s reads %s', (text, direction) => {
  expect(detectTextDirection(text)).toBe(direction);
});

// Eight-digit hex and rgba() come back unchanged, so the given alpha has no effect on them.
test.each([
  ['#f80', 0.5, 'rgba(255, 136, 0, 0.5)'],
  ['#112233', 1, 'rgba(17, 34, 51, 1)'],
  ['rgb(1,2,3)', 0.25, 'rgba(1,2,3, 0.25)'],
  ['rgb(1,2,3)', 1, 'rgb(1,2,3)'],
  ['#11223344', 0.5, '#11223344'],
  ['rgba(1,2,3,0.5)', 0.5, 'rgba(1,2,3,0.5)'],
])('%s at %d is %s', (color, alpha, expected) => {
  expect(colorWithAlpha(color, alpha)).toBe(expected);
});
