/**
 * A place in a script, counted in lines: 3.25 is after a quarter of the characters of the fourth line. It means the
 * same words in every view, however wide the view is and however often the line wraps there.
 */
export type Place = number;

export type PathPoint = { afterMs: number; place: Place };

/** How the text moves from a moment on: evenly from point to point. At the last point it stops. */
export type Motion = { startsAtMs: number; path: readonly PathPoint[] };

export const placeAt = ({ startsAtMs, path }: Motion, nowMs: number): Place => {
  const passedMs = nowMs - startsAtMs;
  const next = path.findIndex(({ afterMs }) => afterMs > passedMs);
  const from = path[next - 1];
  const to = path[next];
  if (!to) return path.at(-1)?.place ?? 0;
  if (!from) return to.place;
  return from.place + ((passedMs - from.afterMs) / (to.afterMs - from.afterMs)) * (to.place - from.place);
};

/**
 * The positions of some places in a view, in pixels from the top of its text: the first, the last, and enough between
 * them.
 */
export type Marks = readonly { place: Place; top: number }[];

/** Between two marks the text runs evenly. */
const read = (marks: Marks, known: 'place' | 'top', wanted: 'place' | 'top', value: number): number => {
  let first = 0;
  let after = marks.length - 1;
  while (after - first > 1) {
    const middle = (first + after) >> 1;
    if ((marks[middle]?.[known] ?? 0) <= value) first = middle;
    else after = middle;
  }
  const from = marks[first];
  const to = marks[after];
  if (!from || !to) return 0;
  const share = to[known] > from[known] ? (value - from[known]) / (to[known] - from[known]) : 0;
  return from[wanted] + Math.min(1, Math.max(0, share)) * (to[wanted] - from[wanted]);
};
export const topOf = (marks: Marks, place: Place): number => read(marks, 'place', 'top', place);
export const placeOfTop = (marks: Marks, top: number): Place => read(marks, 'top', 'place', top);

/**
 * The path of the words past the cue in a view that scrolls evenly. It has a point at each mark, so that another view
 * can follow word by word. It is shorter than `withinMs` if the text ends before that.
 */
export const pathThrough = (
  marks: Marks,
  from: Place,
  { pixelsPerSecond, withinMs }: { pixelsPerSecond: number; withinMs: number },
): PathPoint[] => {
  const start = topOf(marks, from);
  const end = Math.min(marks.at(-1)?.top ?? 0, start + (pixelsPerSecond * withinMs) / 1000);
  const between = marks.filter(({ place, top }) => place > from && top > start && top < end);
  const last = end > start ? [{ place: placeOfTop(marks, end), top: end }] : [];
  const further = [...between, ...last].map(({ place, top }) => ({
    afterMs: ((top - start) / pixelsPerSecond) * 1000,
    place,
  }));
  return [{ afterMs: 0, place: from }, ...further];
};

/** The number of characters that two texts share, from the start or from the end. */
const sharedLength = (a: string, b: string, most: number, fromEnd = false): number => {
  let length = 0;
  while (length < most && a.at(fromEnd ? -1 - length : length) === b.at(fromEnd ? -1 - length : length)) length += 1;
  return length;
};

const offsetOf = (lines: readonly string[], place: Place): number => {
  const line = Math.min(Math.floor(place), lines.length - 1);
  const start = lines.slice(0, line).reduce((sum, { length }) => sum + length + 1, 0);
  return start + Math.min(1, place - line) * (lines[line]?.length ?? 0);
};

const placeOfOffset = (lines: readonly string[], offset: number): Place => {
  let start = 0;
  for (const [line, { length }] of lines.entries()) {
    if (offset <= start + length) return line + (length > 0 ? (offset - start) / length : 0);
    start += length + 1;
  }
  return lines.length;
};

/** The new place of the words that were at `place` before the script was edited. */
export const placeAfterEdit = (before: string, after: string, place: Place): Place => {
  const offset = offsetOf(before.split('\n'), place);
  const shorter = Math.min(before.length, after.length);
  const start = sharedLength(before, after, shorter);
  const end = sharedLength(before, after, shorter - start, true);
  const grown = after.length - before.length;
  if (offset <= start) return placeOfOffset(after.split('\n'), offset);
  const isBehind = offset >= before.length - end;
  return placeOfOffset(after.split('\n'), isBehind ? offset + grown : Math.min(offset, after.length - end));
};
