import { fieldsOf, textOf } from '../../bridge/reading';

const MAX_FILES = 4;
const MAX_FILE_BYTES = 5 * 1024 * 1024;
const LONGEST_NAME = 120;
const USUAL_NAMES: Record<string, string> = { 'image/png': 'screenshot.png', 'image/jpeg': 'screenshot.jpg' };

const bytesOf = (given: unknown): Uint8Array<ArrayBuffer> | undefined => {
  if (given instanceof ArrayBuffer) return new Uint8Array(given);
  // The bridge gives views on what it has received, and only a view on memory of its own kind goes into a file.
  return given instanceof Uint8Array ? (given as Uint8Array<ArrayBuffer>) : undefined;
};

/** The screenshots that can be sent. What is none is left out, and the words go without it. */
export const readAttachments = (given: unknown): File[] =>
  (Array.isArray(given) ? given : []).slice(0, MAX_FILES).flatMap((entry) => {
    const { name, type, bytes: content } = fieldsOf(entry);
    const usualName = USUAL_NAMES[textOf(type)];
    const bytes = bytesOf(content);
    if (!usualName || !bytes || bytes.length === 0 || bytes.length > MAX_FILE_BYTES) return [];
    const fileName = (textOf(name) || usualName).replace(/[\r\n"]/g, '').slice(0, LONGEST_NAME);
    return new File([bytes], fileName, { type: textOf(type) });
  });
