import { LONGEST_TEXT, normalizeScriptText } from './scripts';

/** The most that the longest text can need: three bytes per character, and two characters per line end. */
const READ_BYTES = LONGEST_TEXT * 6;

export type OpenedScript = { name: string; text: string; isCut: boolean };

/** `undefined` if the file is not text in UTF-8. Throws if it cannot be read. */
export const openScriptFile = async (file: File): Promise<OpenedScript | undefined> => {
  const bytes = await file.slice(0, READ_BYTES).arrayBuffer();
  const isWhole = bytes.byteLength === file.size;
  try {
    // Of a longer file only the start was read, and that may end in the middle of a character.
    const read = new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: !isWhole });
    // Pictures and other encodings are full of zero bytes.
    if (read.includes('\0')) return undefined;
    const text = normalizeScriptText(read);
    const isCut = !isWhole || text.length < read.replace(/\r\n/g, '\n').length;
    return { name: file.name.replace(/\.[^.]*$/, ''), text, isCut };
  } catch {
    return undefined;
  }
};
