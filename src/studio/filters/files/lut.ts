/** A table with a new colour for each old one. It has `size` steps per channel; red changes fastest, then green. */
export type Lut = { size: number; colours: Float32Array };

const LARGEST = 64;

/**
 * Marks messages that are already written for the operator. `readFilterFile` passes these on
 * unchanged and puts an introduction before other errors.
 */
class LutError extends Error {}
export const isLutError = (error: unknown): error is Error => error instanceof LutError;

const UNIMPORTANT = /^(TITLE|DOMAIN_MIN|DOMAIN_MAX)/i;

/**
 * Collects all rows before it checks their number, because the size may be declared anywhere in
 * the text. The order of the rows is kept, as it decides which colour an entry belongs to.
 */
export const parseCubeLut = (text: string): Lut => {
  if (text.trim() === '') throw new LutError('The LUT file is empty.');
  // Stays 0 if no size is declared, and returns to 0 if the declared one is not a plain whole
  // number. Both are refused after the loop.
  let size = 0;
  let flatSize: string | undefined;
  const values: number[] = [];

  for (const line of text.split(/\r?\n/)) {
    const row = line.replace(/#.*/, '').trim();
    if (row === '' || UNIMPORTANT.test(row)) continue;
    const fields = row.split(/\s+/);
    if (/^LUT_3D_SIZE/i.test(row)) size = /^\d+$/.test(fields[1] ?? '') ? Number(fields[1]) : 0;
    else if (/^LUT_1D_SIZE/i.test(row)) flatSize = String(Number.parseInt(fields[1] ?? '', 10) || '?');
    else if (/^LUT_3D_INPUT_RANGE/i.test(row)) {
      const [from, to] = fields.slice(1).map(Number);
      if (from !== 0 || to !== 1)
        throw new LutError('This LUT is made for another range of colors. Export it with a range from 0 to 1.');
    } else {
      if (fields.length !== 3)
        throw new LutError('This does not look like a .cube LUT: a data row must have three numbers.');
      const colour = fields.map(Number);
      if (!colour.every(Number.isFinite)) throw new LutError('The LUT contains a value that is not a number.');
      values.push(...colour);
    }
  }

  // Comes before the check of the size, which would otherwise refuse a 1D table with a less
  // helpful message.
  if (flatSize && !size)
    throw new LutError(`This is a 1D LUT (LUT_1D_SIZE ${flatSize}). Studio applies 3D .cube LUTs.`);
  if (size < 2 || size > LARGEST) throw new LutError('The LUT does not declare a usable LUT_3D_SIZE.');
  // Always a whole number, since each accepted row adds exactly three values.
  const rows = values.length / 3;
  const wanted = size ** 3;
  if (rows !== wanted)
    throw new LutError(`The LUT declares size ${size} but contains ${rows} entries instead of ${wanted}.`);
  return { size, colours: Float32Array.from(values, (value) => Math.min(1, Math.max(0, value))) };
};

/** Reads a table from a picture: a strip of squares, one for each step of blue, or a larger square, line by line. */
export const lutOfPicture = ({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): Lut => {
  // The lower limit matters for a picture of 1x1, which also has a width equal to its height
  // squared.
  const isStrip = width === height ** 2 && height >= 2 && height <= LARGEST;
  // The cube root is rounded, so it proves nothing yet: 10x10 gives 5, but 5 ** 3 is 125 and not
  // 100. `isSquare` therefore compares the cube with the number of pixels.
  const size = isStrip ? height : Math.round(Math.cbrt(width * height));
  const isSquare = width === height && size >= 2 && size <= LARGEST && size ** 3 === width * height;
  if (!isStrip && !isSquare)
    throw new LutError(
      `This image is ${width}x${height}, which is not a LUT. A LUT .png is a square HALD image or a strip of N tiles.`,
    );

  const colours = new Float32Array(size ** 3 * 3);
  for (let entry = 0; entry < size ** 3; entry += 1) {
    const red = entry % size;
    const green = Math.floor(entry / size) % size;
    const blue = Math.floor(entry / size ** 2);
    // Each square of a strip holds one blue step, with red across and green down. With size 4,
    // entry 27 is red 3, green 2, blue 1, which is pixel 2 * 16 + 1 * 4 + 3 = 39.
    const pixel = isStrip ? green * width + blue * size + red : entry;
    // A pixel has four values and an entry three, because the alpha is dropped.
    for (const channel of [0, 1, 2]) colours[entry * 3 + channel] = (data[pixel * 4 + channel] ?? 0) / 255;
  }
  return { size, colours };
};
