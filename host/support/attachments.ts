import { fieldsOf, textOf } from '../../bridge/reading';

const MAX_FILES = 4;
const MAX_FILE_BYTES = 5 * 1024 * 1024;
const LONGEST_NAME = 120;
const USUAL_NAMES: Record<string, string> = { 'image/png': 'screenshot.png', 'image/jpeg': 'screenshot.jpg' };

const PIECE_BYTES = 1024 * 1024;
const pause = () => new Promise((resolve) => setTimeout(resolve));

/**
 * A file whose bytes came from a page. It is read with a pause after each piece. Otherwise a form of 20 MB would be
 * sent in one go, and would block the host. An ordinary `File` would also copy all bytes first.
 */
class ReceivedFile extends File {
  override readonly size: number;
  readonly #bytes: Uint8Array<ArrayBuffer>;

  constructor(bytes: Uint8Array, name: string, type: string) {
    super([], name, { type });
    this.#bytes = bytes as Uint8Array<ArrayBuffer>;
    this.size = bytes.length;
  }

  override stream() {
    let at = 0;
    return new ReadableStream<Uint8Array<ArrayBuffer>>(
      {
        pull: async (reader) => {
          await pause();
          if (at >= this.size) return reader.close();
          reader.enqueue(this.#bytes.subarray(at, at + PIECE_BYTES));
          at += PIECE_BYTES;
        },
      },
      { highWaterMark: 0 },
    );
  }
}

const fileOf = (content: unknown, name: string, type: string): File | undefined => {
  // In a browser, the host runs in the page and gets the file itself.
  if (content instanceof Blob) return new File([content], name, { type });
  const bytes = content instanceof ArrayBuffer ? new Uint8Array(content) : content;
  return bytes instanceof Uint8Array ? new ReceivedFile(bytes, name, type) : undefined;
};

/** Returns the screenshots that can be sent. Invalid ones are left out, and the message is sent without them. */
export const readAttachments = (given: unknown): File[] =>
  (Array.isArray(given) ? given : []).slice(0, MAX_FILES).flatMap((entry) => {
    const { name, type, bytes: content } = fieldsOf(entry);
    const usualName = USUAL_NAMES[textOf(type)];
    if (!usualName) return [];
    const fileName = (textOf(name) || usualName).replace(/[\r\n"]/g, '').slice(0, LONGEST_NAME);
    const file = fileOf(content, fileName, textOf(type));
    return file && file.size > 0 && file.size <= MAX_FILE_BYTES ? file : [];
  });
