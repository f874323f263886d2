/** Whole rows of a picture. They lie in one piece in memory, so they travel without being cut or put together. */
export type Band = { top: number; rows: number };

/** Each band costs a question to the X server; a few rows in between cost less. */
const BRIDGED_ROWS = 32;

/** The rows of a picture that these changes touch, from the top down, none of them twice. */
export const bandsOf = (changes: readonly { y: number; height: number }[], pictureHeight: number): Band[] => {
  const bands: Band[] = [];
  for (const { y, height } of changes.toSorted((one, other) => one.y - other.y)) {
    const top = Math.max(0, y);
    const bottom = Math.min(pictureHeight, y + height);
    if (bottom <= top) continue;
    const last = bands.at(-1);
    if (last && top <= last.top + last.rows + BRIDGED_ROWS) last.rows = Math.max(last.rows, bottom - last.top);
    else bands.push({ top, rows: bottom - top });
  }
  return bands;
};
