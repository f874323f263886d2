import arimo from '@fontsource/arimo/unicode.json';
import heebo from '@fontsource-variable/heebo/unicode.json';
import inter from '@fontsource-variable/inter/unicode.json';
import arabic from '@fontsource-variable/noto-sans-arabic/unicode.json';

/** Fonts come in files for parts of the alphabet, each with the range of letters that it holds. */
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
 * Each shipped family writes Latin, Hebrew and Arabic, so that no text depends on the fonts of a computer. Where two
 * fonts of a family hold the same letter, the later one draws it. Arimo has the widths of Arial, which many lack.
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
    // As "inter-latin-ext-wght-italic.woff2"; variable fonts hold all weights.
    const [, letters = '', weight, style] = new RegExp(`^${font}-(.+)-(wght|\\d+)-(\\w+)\\.`).exec(name) ?? [];
    if (!letters) return [];
    const descriptors = { weight: weight === 'wght' ? '100 900' : weight, style };
    return new FontFace(family, `url(${address})`, { ...descriptors, unicodeRange: LETTERS[font]?.[letters] });
  });

const load = async (fonts: FontFaceSet): Promise<void> => {
  const faces = Object.entries(FAMILIES).flatMap(([family, parts]) => parts.flatMap((font) => facesOf(family, font)));
  for (const face of faces) fonts.add(face);
  await Promise.allSettled(faces.map((face) => face.load()));
};

const loads = new WeakMap<FontFaceSet, Promise<void>>();

/**
 * Gives a page (`document.fonts`) or a worker (`self.fonts`) the shipped fonts, once. A canvas does not wait for a font,
 * so wait for this before a text is drawn. A font that cannot be read leaves its letters to the computer's own.
 */
export const loadShippedFonts = (fonts: FontFaceSet): Promise<void> => {
  const loading = loads.get(fonts) ?? load(fonts);
  loads.set(fonts, loading);
  return loading;
};
