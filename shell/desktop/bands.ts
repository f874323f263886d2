import type { Rectangle } from '../x11/displays';
import type { Size } from './jobs';

/** Each band costs a request to the X server. Reading a few unchanged rows in between is cheaper. */
const BRIDGED_ROWS = 32;

const around = (one: Rectangle, other: Rectangle): Rectangle => {
  const x = Math.min(one.x, other.x);
  const y = Math.min(one.y, other.y);
  const right = Math.max(one.x + one.width, other.x + other.width);
  const bottom = Math.max(one.y + one.height, other.y + other.height);
  return { x, y, width: right - x, height: bottom - y };
};

/** The parts of a picture that these changes touch, from top to bottom. No row is in two of them. */
export const bandsOf = (changes: readonly Rectangle[], picture: Size): Rectangle[] => {
  const bands: Rectangle[] = [];
  for (const change of changes.toSorted((one, other) => one.y - other.y)) {
    const x = Math.max(0, change.x);
    const y = Math.max(0, change.y);
    const width = Math.min(picture.width, change.x + change.width) - x;
    const height = Math.min(picture.height, change.y + change.height) - y;
    if (width <= 0 || height <= 0) continue;
    const band = { x, y, width, height };
    const last = bands.at(-1);
    if (last && y <= last.y + last.height + BRIDGED_ROWS) bands[bands.length - 1] = around(last, band);
    else bands.push(band);
  }
  return bands;
};
