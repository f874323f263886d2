/** Splits the MP4 stream of a recorder. The page's replay buffer and the host's recordings both use it. */

export const BOX_HEADER_BYTES = 8;

/**
 * A chunk can be a megabyte, and allocating memory for it delays the page. So it is copied only when earlier bytes are
 * waiting.
 */
const joined = (first: Uint8Array, second: Uint8Array): Uint8Array => {
  if (first.length === 0) return second;
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
};

/** The box that begins here; `undefined` until all of it has arrived. */
export const wholeBoxAt = (bytes: Uint8Array, offset: number): { type: string; end: number } | undefined => {
  const left = bytes.length - offset;
  if (left < BOX_HEADER_BYTES) return undefined;
  const view = new DataView(bytes.buffer, bytes.byteOffset + offset, left);
  const isLong = view.getUint32(0) === 1;
  if (isLong && left < 2 * BOX_HEADER_BYTES) return undefined;
  const size = isLong ? Number(view.getBigUint64(BOX_HEADER_BYTES)) : view.getUint32(0);
  if (size < BOX_HEADER_BYTES) throw new Error('The recording data cannot be read.');
  const type = String.fromCharCode(...bytes.subarray(offset + 4, offset + BOX_HEADER_BYTES));
  return size <= left ? { type, end: offset + size } : undefined;
};

/**
 * Chunks can end anywhere: a head may come in two, or two fragments in one. The head ends with "moov", a fragment with
 * "mdat".
 */
export const createMp4Splitter = () => {
  let waiting: Uint8Array = new Uint8Array();
  return {
    /** Takes a recorder's chunk and returns the pieces that it completes: first the file's head, then its fragments. */
    split: (chunk: Uint8Array): Uint8Array[] => {
      const bytes = joined(waiting, chunk);
      const pieces: Uint8Array[] = [];
      let start = 0;
      for (let box = wholeBoxAt(bytes, 0); box; box = wholeBoxAt(bytes, box.end)) {
        if (box.type !== 'moov' && box.type !== 'mdat') continue;
        pieces.push(bytes.subarray(start, box.end));
        start = box.end;
      }
      waiting = bytes.subarray(start);
      return pieces;
    },
    /** The bytes that do not form a whole piece yet. */
    rest: (): Uint8Array => waiting,
  };
};
