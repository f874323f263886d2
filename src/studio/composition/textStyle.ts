/*
 * Defines the look of a text layer and turns whatever was saved into a complete, valid style.
 * Normalizing reads each field on its own: numbers are parsed, limited and rounded, colours are
 * matched against the accepted notations, and what can't be read takes the default. The same
 * default record supplies those fallbacks, new styles and the list of fields that a comparison
 * visits. The remaining helpers work on a single weight or font size.
 */
import { fieldsOf } from '../../../bridge/reading';
import { clamp, oneOf } from './values';

export type TextStyle = {
  fontFamily: string;
  fontSize: number;
  fontWeight: number;
  italic: boolean;
  color: string;
  align: 'left' | 'center' | 'right';
  direction: 'auto' | 'ltr' | 'rtl';
  /** Multiple of the font size. */
  lineHeight: number;
  letterSpacing: number;
  backgroundColor: string;
  backgroundOpacity: number;
  backgroundPadding: number;
  outlineColor: string;
  /** How far the outline reaches beyond the glyphs. */
  outlineWidth: number;
  shadowColor: string;
  shadowBlur: number;
  shadowOffsetX: number;
  shadowOffsetY: number;
  opacity: number;
};

export const MIN_TEXT_LINE_HEIGHT = 0.7;
/**
 * Normalizing does not hold a weight to these steps: a stored 650 stays 650.
 */
export const TEXT_FONT_WEIGHTS = [300, 400, 500, 600, 700, 800, 900] as const;
const BOLD_FROM_WEIGHT = 600;

const DEFAULT_STYLE: Readonly<TextStyle> = {
  fontFamily: 'Inter',
  fontSize: 64,
  fontWeight: 700,
  italic: false,
  color: '#ffffff',
  align: 'left',
  direction: 'auto',
  lineHeight: 1.2,
  letterSpacing: 0,
  backgroundColor: '#000000',
  backgroundOpacity: 0,
  backgroundPadding: 18,
  outlineColor: '#000000',
  outlineWidth: 0,
  shadowColor: '#000000',
  shadowBlur: 0,
  shadowOffsetX: 0,
  shadowOffsetY: 0,
  opacity: 1,
};

/**
 * A new object each time, so that a caller who changes its style leaves the shared default as it
 * is. All fields are plain values, so a shallow copy is enough.
 */
export const defaultTextStyle = (): TextStyle => ({ ...DEFAULT_STYLE });

/** A number as older projects may hold it: as text, as a boolean, or as null for 0. */
const readNumber = (value: unknown): number => {
  // The pattern admits decimal notation only, which keeps out '0x20' and 'Infinity'. Blank text
  // matches too and becomes 0.
  if (typeof value === 'string')
    return /^\s*([+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?)?\s*$/i.test(value) ? Number(value) : NaN;
  if (typeof value === 'number' || typeof value === 'boolean' || value === null) return Number(value);
  return NaN;
};

const numberField = (value: unknown, fallback: number, low: number, high: number, decimals = 0): number => {
  const number = readNumber(value);
  // This also catches text such as '1e999', which matches the pattern but overflows to Infinity.
  if (!Number.isFinite(number)) return fallback;
  const step = 10 ** decimals;
  // With two decimals, 1.234 becomes 123.4, then 123, then 1.23. Limits must be multiples of the
  // step, or rounding could leave the range.
  return Math.round(clamp(number, low, high) * step) / step;
};

const asText = (value: unknown): string => (value === undefined || value === null ? '' : String(value));

/**
 * Three, six or eight digits; the short form with four is refused.
 */
const HEX_COLOR = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i;
const RGB_COLOR = /^rgba?\(\s*[\d.]+(\s*,\s*[\d.]+){2,3}\s*\)$/i;

export const normalizeStyleColor = (value: unknown, fallback: string): string => {
  const color = asText(value).trim();
  // Lower case lets sameTextStyle, which compares strictly, treat '#FFF' and '#fff' as one colour.
  // An rgb colour keeps its spelling.
  if (HEX_COLOR.test(color)) return color.toLowerCase();
  return RGB_COLOR.test(color) ? color : fallback;
};

/**
 * The result is built field by field, so unknown keys are dropped. A new field needs a line here
 * and a default.
 */
export const normalizeTextStyle = (value: unknown): TextStyle => {
  const style = fieldsOf(value);
  const usual = DEFAULT_STYLE;
  return {
    fontFamily: asText(style.fontFamily).trim() || usual.fontFamily,
    fontSize: numberField(style.fontSize, usual.fontSize, 8, 400),
    fontWeight: numberField(style.fontWeight, usual.fontWeight, 100, 900),
    italic: style.italic === true,
    color: normalizeStyleColor(style.color, usual.color),
    align: oneOf(['left', 'center', 'right'], style.align, usual.align),
    direction: oneOf(['auto', 'ltr', 'rtl'], style.direction, usual.direction),
    lineHeight: numberField(style.lineHeight, usual.lineHeight, MIN_TEXT_LINE_HEIGHT, 3, 2),
    letterSpacing: numberField(style.letterSpacing, usual.letterSpacing, -40, 200, 1),
    backgroundColor: normalizeStyleColor(style.backgroundColor, usual.backgroundColor),
    backgroundOpacity: numberField(style.backgroundOpacity, usual.backgroundOpacity, 0, 1, 2),
    backgroundPadding: numberField(style.backgroundPadding, usual.backgroundPadding, 0, 200),
    outlineColor: normalizeStyleColor(style.outlineColor, usual.outlineColor),
    outlineWidth: numberField(style.outlineWidth, usual.outlineWidth, 0, 24, 1),
    shadowColor: normalizeStyleColor(style.shadowColor, usual.shadowColor),
    shadowBlur: numberField(style.shadowBlur, usual.shadowBlur, 0, 64),
    shadowOffsetX: numberField(style.shadowOffsetX, usual.shadowOffsetX, -64, 64),
    shadowOffsetY: numberField(style.shadowOffsetY, usual.shadowOffsetY, -64, 64),
    opacity: numberField(style.opacity, usual.opacity, 0, 1, 2),
  };
};

/**
 * Strict comparison suffices because no field holds an object.
 */
export const sameTextStyle = (a: TextStyle, b: TextStyle): boolean =>
  (Object.keys(DEFAULT_STYLE) as (keyof TextStyle)[]).every((field) => a[field] === b[field]);

export const isBoldWeight = (weight: number): boolean => weight >= BOLD_FROM_WEIGHT;
/**
 * The earlier weight is not kept: 650 goes to 400, and the next toggle gives 700.
 */
export const toggledBoldWeight = (weight: number): number => (isBoldWeight(weight) ? 400 : 700);

/** Text grows and shrinks with its box. */
export const rescaleFontSize = (fontSize: number, oldHeight: number, newHeight: number): number => {
  // Written as a negation so that NaN heights also leave the size unchanged.
  if (!(oldHeight > 0 && newHeight > 0)) return fontSize;
  // Halving a height of 100 takes 64 to 32. A size that is not finite counts as 0 and ends at 8.
  return clamp(Math.round(((Number.isFinite(fontSize) ? fontSize : 0) * newHeight) / oldHeight), 8, 400);
};
