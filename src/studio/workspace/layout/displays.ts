/*
 * Turns loosely typed descriptions of displays into one comparable summary, and measures how far
 * two summaries lie apart. Raw records come from the bridge through readDisplayList, or from the
 * page's window through browserDisplayList. summarizeDisplays normalizes and sorts them before it
 * hashes them, so the order of the hashed text follows the displays' properties first.
 * normalizeDisplaySummary instead repairs a summary that already exists and computes no hash. Both
 * paths give scale factors in ascending order, and displayDistance relies on that.
 */
import { fieldsOf, isRecord } from '../../../../bridge/reading';
import { fnv1aHash } from '../../../fnv1aHash';
import { clamp, finiteOr } from '../../composition';
import { wholeOr } from './reading';

export type Rectangle = { x: number; y: number; width: number; height: number };

/** A display as the host or the browser describes it. */
export type DisplayRecord = {
  id: string;
  label?: string;
  bounds: Rectangle;
  workArea?: Rectangle;
  scaleFactor?: number;
  rotation?: number;
  internal?: boolean;
  primary?: boolean;
};

/** An arrangement of displays. The fingerprint depends on their places and sizes, not on their names. */
export type DisplaySummary = {
  fingerprint: string;
  displayCount: number;
  primaryWorkArea: Rectangle;
  totalBounds: Rectangle;
  scaleFactors: number[];
};

const COMMON_DISPLAY: Rectangle = { x: 0, y: 0, width: 1440, height: 900 };

/**
 * Padding keeps the width at eight digits when the hash is small: 255 becomes "000000ff".
 */
export const fnv1aHex = (text: string): string => fnv1aHash(text).toString(16).padStart(8, '0');

/**
 * Each field falls back by itself, so a rectangle with only a bad x keeps its own y and size.
 * Width and height are at least 1, while x and y have no lower limit here, since a display may lie
 * left of or above the origin.
 */
export const normalizeRect = (value: unknown, otherwise: Rectangle): Rectangle => {
  const given = fieldsOf(value);
  return {
    x: wholeOr(given.x, otherwise.x),
    y: wholeOr(given.y, otherwise.y),
    width: Math.max(1, wholeOr(given.width, otherwise.width)),
    height: Math.max(1, wholeOr(given.height, otherwise.height)),
  };
};

const readScale = (value: unknown): number => clamp(finiteOr(value, 1), 0.5, 8);
const ascending = (one: number, other: number): number => one - other;

/**
 * The work area falls back to the normalized bounds, not to the common display. The scale is
 * rounded to three decimals, so 1.33333 and 1.3333 both give 1.333 and do not change the
 * fingerprint. An empty primaryId matches nothing; without that check, each record without an id
 * would become primary.
 */
const normalizeDisplayRecord = (value: unknown, primaryId: string): Required<Omit<DisplayRecord, 'label'>> => {
  const given = fieldsOf(value);
  const id = String(given.id ?? '');
  const bounds = normalizeRect(given.bounds, COMMON_DISPLAY);
  return {
    id,
    bounds,
    workArea: normalizeRect(given.workArea, bounds),
    scaleFactor: Number(readScale(given.scaleFactor).toFixed(3)),
    rotation: wholeOr(given.rotation, 0),
    internal: given.internal === true,
    primary: given.primary === true || (primaryId !== '' && id === primaryId),
  };
};
type NormalDisplay = ReturnType<typeof normalizeDisplayRecord>;

const placeOf = ({ primary, bounds, scaleFactor }: NormalDisplay): number[] => [
  primary ? 0 : 1,
  bounds.x,
  bounds.y,
  bounds.width,
  bounds.height,
  scaleFactor,
];
/**
 * Compares field by field in the order of placeOf, and the first difference decides. Two secondary
 * displays at x 0 and x 1440 give -1440, so the left one comes first. If all fields are equal the
 * result is 0, and the sort keeps the given order.
 */
const byPlace = (one: NormalDisplay, other: NormalDisplay): number => {
  const others = placeOf(other);
  return (
    placeOf(one)
      .map((value, index) => value - (others[index] ?? 0))
      .find((difference) => difference !== 0) ?? 0
  );
};

const numbersOf = ({ x, y, width, height }: Rectangle): string => [x, y, width, height].join();

/**
 * The smallest rectangle around all the given ones. Displays at x -1920 (1920 wide) and x 0 (1440
 * wide) give x -1920 and width 1440 + 1920 = 3360. The list must not be empty, since Math.min of
 * nothing is Infinity.
 */
const unionOf = (rects: readonly Rectangle[]): Rectangle => {
  const x = Math.min(...rects.map((rect) => rect.x));
  const y = Math.min(...rects.map((rect) => rect.y));
  return {
    x,
    y,
    width: Math.max(...rects.map((rect) => rect.x + rect.width)) - x,
    height: Math.max(...rects.map((rect) => rect.y + rect.height)) - y,
  };
};

export const summarizeDisplays = (displays: readonly unknown[], primaryId = ''): DisplaySummary => {
  // An empty list counts as one primary display of the common size, so the sorted list has a first
  // entry.
  const given = displays.length > 0 ? displays : [{ primary: true }];
  const sorted = given.map((display) => normalizeDisplayRecord(display, primaryId)).sort(byPlace);
  const [first] = sorted as [NormalDisplay, ...NormalDisplay[]];
  // If no record was marked as primary, the first by place takes that role. This must happen
  // before the descriptions are built, because "p" or "s" is part of the hashed text. It changes
  // only the fresh normalized record, not the caller's.
  first.primary = true;
  const described = sorted.map(({ primary, bounds, workArea, scaleFactor, rotation, internal }) =>
    [primary ? 'p' : 's', numbersOf(bounds), numbersOf(workArea), scaleFactor, rotation, internal ? 1 : 0].join(':'),
  );
  return {
    fingerprint: `display-v1-${fnv1aHex(described.join('|'))}`,
    displayCount: sorted.length,
    primaryWorkArea: first.workArea,
    totalBounds: unionOf(sorted.map(({ bounds }) => bounds)),
    scaleFactors: sorted.map(({ scaleFactor }) => scaleFactor).sort(ascending),
  };
};

/**
 * A list of scale factors loses its non-finite entries before readScale, so they do not turn into
 * 1. It is cut to 16 before sorting, which keeps the first 16 as given, not the 16 smallest. The
 * list may end up empty, and displayDistance then reads it as 1.
 */
export const normalizeDisplaySummary = (value: unknown, fallbackFingerprint: string): DisplaySummary => {
  const given = fieldsOf(value);
  const stored = typeof given.fingerprint === 'string' && given.fingerprint.trim() ? given.fingerprint : undefined;
  const primaryWorkArea = normalizeRect(given.primaryWorkArea, COMMON_DISPLAY);
  return {
    fingerprint: (stored ?? fallbackFingerprint).slice(0, 100),
    displayCount: clamp(wholeOr(given.displayCount, 1), 1, 16),
    primaryWorkArea,
    totalBounds: normalizeRect(given.totalBounds, primaryWorkArea),
    scaleFactors: Array.isArray(given.scaleFactors)
      ? given.scaleFactors.filter(Number.isFinite).map(readScale).slice(0, 16).sort(ascending)
      : [1],
  };
};

/** How much two arrangements differ. A different number of displays counts more than any difference in size. */
export const displayDistance = (one: DisplaySummary, other: DisplaySummary): number => {
  // Only the smallest scale factor is compared. For one display at scale 1 that grows from 1440 ×
  // 900 to 1920 × 1080, with work area equal to bounds, the result is 480 + 180 + 120 + 45 = 825.
  const apart = (measure: (summary: DisplaySummary) => number) => Math.abs(measure(one) - measure(other));
  return (
    10000 * apart(({ displayCount }) => displayCount) +
    apart(({ primaryWorkArea }) => primaryWorkArea.width) +
    apart(({ primaryWorkArea }) => primaryWorkArea.height) +
    0.25 * apart(({ totalBounds }) => totalBounds.width) +
    0.25 * apart(({ totalBounds }) => totalBounds.height) +
    1000 * apart(({ scaleFactors }) => scaleFactors[0] ?? 1)
  );
};

/** The parts of the page's window that the layout needs. */
export type PageWindow = {
  innerWidth: number;
  innerHeight: number;
  devicePixelRatio: number;
  screen: Pick<Screen, 'width' | 'height' | 'availWidth' | 'availHeight'> & { availLeft?: number; availTop?: number };
};

/** The screen as the browser knows it, until the host reports the real displays. */
export const browserDisplayList = ({
  innerWidth,
  innerHeight,
  devicePixelRatio,
  screen,
}: PageWindow): DisplayRecord[] => {
  // "||" also passes over 0, so a screen width of 0 gives way to the inner width, and that to the
  // common width.
  const width = Math.max(1, screen.width || innerWidth || COMMON_DISPLAY.width);
  const height = Math.max(1, screen.height || innerHeight || COMMON_DISPLAY.height);
  return [
    {
      id: 'browser-primary',
      bounds: { x: 0, y: 0, width, height },
      workArea: {
        x: screen.availLeft ?? 0,
        y: screen.availTop ?? 0,
        width: screen.availWidth || width,
        height: screen.availHeight || height,
      },
      scaleFactor: Math.max(0.5, devicePixelRatio || 1),
      primary: true,
    },
  ];
};

/** Reads a list of displays from the bridge; undefined if it has none. */
export const readDisplayList = (value: unknown): Record<string, unknown>[] | undefined => {
  // Entries that are not records are dropped, so a list with nothing but such entries also gives
  // undefined.
  const displays = isRecord(value) && Array.isArray(value.displays) ? value.displays.filter(isRecord) : [];
  return displays.length > 0 ? displays : undefined;
};
