import { LONGEST_TEXT, normalizeScriptText } from './scripts';

/** As much as the longest text can take: three bytes a character, and line ends of two. */
const READ_BYTES = LONGEST_TEXT * 6;

export type OpenedScript = { name: string; text: string; isCut: boolean };

/** Nothing when the file holds no text in UTF-8. Throws when it cannot be read. */
export const openScriptFile = async (file: File): Promise<OpenedScript | undefined> => {
  const bytes = await file.slice(0, READ_BYTES).arrayBuffer();
  const isWhole = bytes.byteLength === file.size;
  try {
    // What was read of a longer file may end in the middle of a character.
    const read = new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: !isWhole });
    // Pictures and other encodings are full of them.
    if (read.includes('\0')) return undefined;
    const text = normalizeScriptText(read);
    const isCut = !isWhole || text.length < read.replace(/\r\n/g, '\n').length;
    return { name: file.name.replace(/\.[^.]*$/, ''), text, isCut };
  } catch {
    return undefined;
  }
};
