import ranges from '@fontsource/noto-color-emoji/unicode.json';
import type { Readable } from './store';

/**
 * An emoji font for computers that have none. It comes in pieces; the browser loads each when a text first needs it.
 *
 * Do not update this package: FreeType 2.12, which Debian's Chromium uses, draws the emoji of all other releases, and of
 * all WOFF2 files, as blanks.
 */
const PIECES = import.meta.glob<string>(
  '/node_modules/@fontsource/noto-color-emoji/files/noto-color-emoji-?-400-normal.woff',
  {
    query: '?url',
    import: 'default',
    eager: true,
  },
);

const FAMILY = 'Noto Color Emoji';

let times = 0;
const listeners = new Set<() => void>();

/** Grows by one whenever pieces have loaded. A text that was drawn before has to be drawn again. */
export const emojiPieces: Readable<number> = {
  getState: () => times,
  subscribe: (listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};

/** Adds the emoji font to a page (`document.fonts`) or a worker (`self.fonts`). */
export const offerEmoji = (fonts: FontFaceSet): void => {
  for (const [path, address] of Object.entries(PIECES)) {
    const [, piece] = /emoji-(\d)-/.exec(path) ?? [];
    const unicodeRange = (ranges as Record<string, string>)[`[${piece}]`];
    if (unicodeRange) fonts.add(new FontFace(FAMILY, `url(${address})`, { unicodeRange }));
  }
  fonts.addEventListener('loadingdone', ({ fontfaces }) => {
    if (!fontfaces.some(({ family }) => family.includes(FAMILY))) return;
    times += 1;
    for (const listener of [...listeners]) listener();
  });
};

/** The emoji font goes before these, because some system fonts draw emoji without colors. */
const FONTS_OF_THE_SYSTEM = /(, system-ui)?(, sans-serif)?$/;

/**
 * Adds the emoji font to a canvas font. Arial goes before it, because the emoji font has digits of its own. A worker
 * remembers which characters a font could not draw, so the font gets a new name with each loaded piece.
 */
export const withEmoji = (font: string): string =>
  font.replace(FONTS_OF_THE_SYSTEM, `, Arial, "${FAMILY}", "${times}"$&`);
