import { searchable } from '../../../typedText';
import { SHIPPED_FONT_FAMILIES } from '../../drawing';

export const FALLBACK_FONT_FAMILIES: readonly string[] = [
  'Inter',
  'Arial',
  'Helvetica',
  'Georgia',
  'Times New Roman',
  'Courier New',
  'Verdana',
  'Tahoma',
  'Trebuchet MS',
  'Impact',
];

type FontQuery = { queryLocalFonts?: () => Promise<readonly { family: string }[]> };

/** Adds the fonts that come with the Studio, which the computer does not list. New texts use one of them. */
export const readFontFamilies = async (page: FontQuery): Promise<readonly string[]> => {
  const fonts = (await page.queryLocalFonts?.().catch(() => undefined)) ?? [];
  const installed = fonts.map(({ family }) => family.trim()).filter(Boolean);
  if (installed.length === 0) return FALLBACK_FONT_FAMILIES;
  return [...new Set([...installed, ...SHIPPED_FONT_FAMILIES])].sort((a, b) => a.localeCompare(b));
};

let reading: Promise<readonly string[]> | undefined;

/** Never fails. Reading thousands of fonts takes a while, so it is done once. */
export const loadLocalFontFamilies = (): Promise<readonly string[]> => {
  reading ??= readFontFamilies(window as FontQuery);
  return reading;
};

/** Names that begin with the query come first. */
export const searchFontFamilies = (families: readonly string[], query: string): string[] => {
  const wanted = searchable(query.trim());
  const placeOf = (family: string) => searchable(family).indexOf(wanted);
  return [...families.filter((family) => placeOf(family) === 0), ...families.filter((family) => placeOf(family) > 0)];
};

export const FONT_ROW_HEIGHT_PX = 27;
export const FONT_LIST_HEIGHT_PX = 243;
const FONT_LIST_OVERSCAN = 4;

/** The range of rows to draw. Each row loads its own font, so only visible rows and a few beside them exist. */
export const fontRowsInView = (scrollTop: number, count: number): { first: number; end: number } => ({
  first: Math.max(0, Math.floor(scrollTop / FONT_ROW_HEIGHT_PX) - FONT_LIST_OVERSCAN),
  end: Math.min(count, Math.ceil((scrollTop + FONT_LIST_HEIGHT_PX) / FONT_ROW_HEIGHT_PX) + FONT_LIST_OVERSCAN),
});
