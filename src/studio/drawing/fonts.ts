import arimo from '@fontsource/arimo/unicode.json';
import heebo from '@fontsource-variable/heebo/unicode.json';
import inter from '@fontsource-variable/inter/unicode.json';
import arabic from '@fontsource-variable/noto-sans-arabic/unicode.json';

/** Each font consists of several files. These lists say which letters each file contains. */
const LETTERS: Record<string, Record<string, string>> = { arimo, heebo, inter, 'noto-sans-arabic': arabic };

const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource/arimo/files/arimo-*-{400,700}-normal.woff2',
    '/node_modules/@fontsource-variable/inter/files/inter-*-wght-*.woff2',
    '/node_modules/@fontsource-variable/heebo/files/heebo-{hebrew,latin,latin-ext}-wght-normal.woff2',
    '/node_modules/@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2',
  ],
  { query: '?url', import: 'default', eager: true },
);

/**
 * Every shipped family covers Latin, Hebrew and Arabic, so that no text depends on the computer's fonts. If two fonts
 * of a family contain the same letter, the later one draws it. Arimo has the widths of Arial, which many computers
 * lack.
 */
const FAMILIES = {
  Inter: ['noto-sans-arabic', 'heebo', 'inter'],
  Heebo: ['noto-sans-arabic', 'heebo'],
  Arial: ['noto-sans-arabic', 'arimo'],
} as const;

export const SHIPPED_FONT_FAMILIES = Object.keys(FAMILIES);

const facesOf = (family: string, font: string): FontFace[] =>
  Object.entries(FILES).flatMap(([path, address]) => {
    const name = path.split('/').at(-1) ?? '';
    // For example "inter-latin-ext-wght-italic.woff2". Variable fonts contain all weights.
    const [, letters = '', weight, style] = new RegExp(`^${font}-(.+)-(wght|\\d+)-(\\w+)\\.`).exec(name) ?? [];
    if (!letters) return [];
    return new FontFace(family, `url(${address})`, {
      weight: weight === 'wght' ? '100 900' : weight,
      style,
      unicodeRange: LETTERS[font]?.[letters],
    });
  });

const load = async (fonts: FontFaceSet): Promise<void> => {
  const faces = Object.entries(FAMILIES).flatMap(([family, parts]) => parts.flatMap((font) => facesOf(family, font)));
  for (const face of faces) fonts.add(face);
  await Promise.allSettled(faces.map((face) => face.load()));
};

const loads = new WeakMap<FontFaceSet, Promise<void>>();

/**
 * Loads the shipped fonts once for a page (`document.fonts`) or a worker (`self.fonts`). A canvas does not wait for
 * fonts, so wait for this before you draw text. If a font cannot be read, one of the computer's own fonts replaces it.
 */
export const loadShippedFonts = (fonts: FontFaceSet): Promise<void> => {
  const loading = loads.get(fonts) ?? load(fonts);
  loads.set(fonts, loading);
  return loading;
};
