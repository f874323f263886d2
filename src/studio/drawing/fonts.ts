import heebo from '@fontsource-variable/heebo/unicode.json';
import inter from '@fontsource-variable/inter/unicode.json';
import arabic from '@fontsource-variable/noto-sans-arabic/unicode.json';

/** Fonts come in files for parts of the alphabet, each with the range of letters that it holds. */
const LETTERS: Record<string, Record<string, string>> = { heebo, inter, 'noto-sans-arabic': arabic };

const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource-variable/inter/files/inter-*-wght-*.woff2',
    '/node_modules/@fontsource-variable/heebo/files/heebo-{hebrew,latin,latin-ext}-wght-normal.woff2',
    '/node_modules/@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2',
  ],
  { query: '?url', import: 'default', eager: true },
);

/**
 * Each shipped family writes Latin, Hebrew and Arabic, so that no text depends on the fonts of a computer. Where two
 * fonts of a family hold the same letter, the later one draws it.
 */
const FAMILIES = {
  Inter: ['noto-sans-arabic', 'heebo', 'inter'],
  Heebo: ['noto-sans-arabic', 'heebo'],
} as const;

export const SHIPPED_FONT_FAMILIES = Object.keys(FAMILIES);

const facesOf = (family: string, font: string): FontFace[] =>
  Object.entries(FILES).flatMap(([path, address]) => {
    const name = path.split('/').at(-1) ?? '';
    if (!name.startsWith(`${font}-`)) return [];
    const [letters = '', style = ''] = name.slice(font.length + 1, -'.woff2'.length).split('-wght-');
    const unicodeRange = LETTERS[font]?.[letters];
    return new FontFace(family, `url(${address})`, { weight: '100 900', style, unicodeRange });
  });

/**
 * Gives a page (`document.fonts`) or a worker (`self.fonts`) the shipped fonts. A canvas does not wait for a font, so
 * wait for this before the first text is drawn. A font that cannot be read leaves its letters to the computer's own.
 */
export const loadShippedFonts = async (fonts: FontFaceSet): Promise<void> => {
  const faces = Object.entries(FAMILIES).flatMap(([family, parts]) => parts.flatMap((font) => facesOf(family, font)));
  for (const face of faces) fonts.add(face);
  await Promise.allSettled(faces.map((face) => face.load()));
};
