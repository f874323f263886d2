/*
 * Checks both ways to get a table, from the text of a .cube file and from the pixels of a picture,
 * and the message for each kind of text that is refused.
 */
import { expect, test } from 'vitest';
import { lutOfPicture, parseCubeLut } from './lut';

/**
 * The 2 is above the range on purpose: it must come out as 1.
 */
const row = '0.5 0.25 2\n';

test('a .cube file is read with its comments, and stays within what a picture can show', () => {
  const text = `# Made by hand\r\nTITLE "Warm"\nLUT_3D_SIZE 2 # small\nLUT_3D_INPUT_RANGE 0.0 1.0\nDOMAIN_MIN 0 0 0\n\n${row.repeat(8)}`;
  const { size, colours } = parseCubeLut(text);
  expect([size, colours.length, ...colours.slice(0, 3)]).toEqual([2, 24, 0.5, 0.25, 1]);
});

// The last text has three fields, so it passes the count of a data row and fails only because
// `LUT_RANGE` is not a number.
test.each([
  ['  \n', 'The LUT file is empty.'],
  [`LUT_3D_SIZE 2\n${row.repeat(7)}`, 'The LUT declares size 2 but contains 7 entries instead of 8.'],
  ['LUT_1D_SIZE 16\n', 'This is a 1D LUT (LUT_1D_SIZE 16). Studio applies 3D .cube LUTs.'],
  ['LUT_3D_SIZE 65\n', 'The LUT does not declare a usable LUT_3D_SIZE.'],
  [row, 'The LUT does not declare a usable LUT_3D_SIZE.'],
  ['Dear all,\n', 'This does not look like a .cube LUT: a data row must have three numbers.'],
  ['LUT_3D_INPUT_RANGE 0 2\n', 'This LUT is made for another range of colors.'],
  ['LUT_RANGE 0 1\n', 'The LUT contains a value that is not a number.'],
])('%j is refused', (text, message) => expect(() => parseCubeLut(text)).toThrow(message));

/** A picture whose pixels are numbered in their red. */
const numbered = (width: number, height: number) => ({
  width,
  height,
  data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, at) => (at % 4 === 0 ? at / 4 : 0)),
});

test('a picture is read as a strip of squares, or line by line', () => {
  const redOf = (width: number, height: number, entry: number) =>
    Math.round((lutOfPicture(numbered(width, height)).colours[entry * 3] ?? 0) * 255);
  // The entry of green 1 and blue 1, in a table with two steps.
  expect(redOf(4, 2, 6)).toBe(6);
  // Entry 5 of a table with three steps is red 2, green 1, blue 0. In a strip 9 pixels wide that
  // is pixel 1 * 9 + 0 * 3 + 2 = 11.
  expect(redOf(9, 3, 5)).toBe(11);
  // 64 pixels make a table with four steps, whose entries are in the order of the pixels.
  expect(redOf(8, 8, 37)).toBe(37);
  expect(() => lutOfPicture(numbered(10, 10))).toThrow('This image is 10x10, which is not a LUT.');
});
