import ranges from '@fontsource/noto-color-emoji/unicode.json';
import type { Readable } from './store';

/**
 * Many computers have no emoji. The font comes in pieces, and the browser reads one when a text first needs it.
 *
 * It is the one release whose pieces have their tables in an order that FreeType 2.12 draws as well; Debian's Chromium
 * shows those of the others, and all WOFF2 files, as blanks.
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

/** How many times pieces have come. A text that was drawn before then lacks them. Workers have no use for React. */
export const emojiPieces: Readable<number> = {
  getState: () => times,
  subscribe: (listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};

/** Gives a page (`document.fonts`) or a worker (`self.fonts`) the emoji. */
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

/** Some fonts of the system draw emoji too, without their colours. */
const FONTS_OF_THE_SYSTEM = /(, system-ui)?(, sans-serif)?$/;

/**
 * A canvas font with emoji. They have figures of their own, so a shipped font stands before them, for a text whose font
 * this computer lacks. Workers remember what a font of the same name could not draw, so it gets another one with each
 * piece.
 */
export const withEmoji = (font: string): string =>
  font.replace(FONTS_OF_THE_SYSTEM, `, Arial, "${FAMILY}", "${times}"$&`);
