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

const PIECE_BYTES = 1024 * 1024;
const pause = () => new Promise((resolve) => setTimeout(resolve));

/** Read with a pause after each piece: a form of 20 MB would otherwise go out in one turn, and the host hear nobody. */
class Screenshot extends File {
  override stream() {
    let at = 0;
    return new ReadableStream<Uint8Array<ArrayBuffer>>(
      {
        pull: async (reader) => {
          await pause();
          if (at >= this.size) return reader.close();
          const piece = this.slice(at, at + PIECE_BYTES);
          at += PIECE_BYTES;
          reader.enqueue(new Uint8Array(await piece.arrayBuffer()));
        },
      },
      { highWaterMark: 0 },
    );
  }
}

/** The screenshots that can be sent. What is none is left out, and the words go without it. */
export const readAttachments = (given: unknown): File[] =>
  (Array.isArray(given) ? given : []).slice(0, MAX_FILES).flatMap((entry) => {
    const { name, type, bytes: content } = fieldsOf(entry);
    const usualName = USUAL_NAMES[textOf(type)];
    const bytes = bytesOf(content);
    if (!usualName || !bytes || bytes.length === 0 || bytes.length > MAX_FILE_BYTES) return [];
    const fileName = (textOf(name) || usualName).replace(/[\r\n"]/g, '').slice(0, LONGEST_NAME);
    return new Screenshot([bytes], fileName, { type: textOf(type) });
  });
