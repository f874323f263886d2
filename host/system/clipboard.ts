/*
 * Puts a page's text on the clipboard and reports whether it arrived. Text from a page is checked
 * for type and length first, then written and read back. Every refusal is returned as a message,
 * including errors thrown while writing or reading.
 */
import type { Clipboard } from '../../shell/index';
import type { Shared } from '../shared';

export const MAX_CLIPBOARD_TEXT_LENGTH = 1_000_000;

type ClipboardAnswer = { ok: true } | { ok: false; message: string };

const refused = (message: string): ClipboardAnswer => ({ ok: false, message });
const withPlainLineEnds = (text: string): string => text.replaceAll('\r\n', '\n');

/** Copies a text and reads it back, because another program may block or replace the clipboard's content. */
export const copyAndVerify = async (text: string, clipboard: Clipboard): Promise<ClipboardAnswer> => {
  if (!clipboard.isAvailable()) return refused('Clipboard is not available.');
  try {
    // A mismatch leads to one more write, but a thrown error ends the attempt at once, because the
    // catch is outside the loop.
    for (let tries = 0; tries < 2; tries++) {
      await clipboard.write(text);
      // Both sides are normalized, so "a\r\nb" read back as "a\nb" still counts as copied.
      if (withPlainLineEnds(await clipboard.read()) === withPlainLineEnds(text)) return { ok: true };
    }
    return refused('Clipboard write could not be verified.');
  } catch (error) {
    return refused((error instanceof Error && error.message) || 'Clipboard write failed.');
  }
};

/** Copies a text for a page. */
export const writeTextToClipboard = async (text: unknown, clipboard: Clipboard): Promise<ClipboardAnswer> => {
  if (typeof text !== 'string' || text === '') return refused('There is no text to copy.');
  if (text.length > MAX_CLIPBOARD_TEXT_LENGTH) return refused('The copied text is too large.');
  return copyAndVerify(text, clipboard);
};

export const registerClipboardHandlers = ({ bridge, clipboard }: Pick<Shared, 'bridge' | 'clipboard'>): void =>
  bridge.answer('clipboard', 'writeText', (text) => writeTextToClipboard(text, clipboard));
