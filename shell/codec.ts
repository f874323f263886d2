/**
 * How messages between host and page are written. A message without bytes is its JSON text. Bytes travel behind the
 * text, so that a recording chunk of several megabytes is never turned into text:
 * [length of the text, 4 bytes][{ message, lengths }][bytes]…
 */

type Marked = { $bytes: number };
const isMarked = (value: unknown): value is Marked => typeof value === 'object' && value !== null && '$bytes' in value;

const asBytes = (value: unknown): Uint8Array | undefined => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  return undefined;
};

/** Bytes are written into `room` where they fit, and are then valid until its next use. */
export const encode = (message: object, room?: ArrayBuffer): string | Uint8Array<ArrayBuffer> => {
  const blocks: Uint8Array[] = [];
  const mark = (value: unknown) => {
    const bytes = asBytes(value);
    return bytes ? { $bytes: blocks.push(bytes) - 1 } : value;
  };
  // While their holder is written: when a Buffer's own turn comes, it has already made a list of numbers of itself.
  const text = JSON.stringify(message, (_key, value: unknown) => {
    if (Array.isArray(value)) return value.map(mark);
    if (typeof value !== 'object' || value === null || !Object.values(value).some(asBytes)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, held]) => [name, mark(held)]));
  });
  if (blocks.length === 0) return text;

  const lengths = blocks.map((block) => block.byteLength);
  const head = new TextEncoder().encode(`{"lengths":${JSON.stringify(lengths)},"message":${text}}`);
  const total = lengths.reduce((sum, length) => sum + length, 4 + head.byteLength);
  const frame = room && total <= room.byteLength ? new Uint8Array(room, 0, total) : new Uint8Array(total);
  new DataView(frame.buffer).setUint32(0, head.byteLength);
  frame.set(head, 4);
  let offset = 4 + head.byteLength;
  for (const block of blocks) {
    frame.set(block, offset);
    offset += block.byteLength;
  }
  return frame;
};

/** Bytes are views on what was received. */
export const decode = (received: string | Uint8Array): unknown => {
  if (typeof received === 'string') return JSON.parse(received);
  const headLength = new DataView(received.buffer, received.byteOffset).getUint32(0);
  const head = new TextDecoder().decode(received.subarray(4, 4 + headLength));
  const { lengths } = JSON.parse(head) as { lengths: number[] };
  let offset = 4 + headLength;
  const blocks = lengths.map((length) => {
    const block = received.subarray(offset, offset + length);
    offset += length;
    return block;
  });
  const { message } = JSON.parse(head, (_key, value) => (isMarked(value) ? blocks[value.$bytes] : value));
  return message;
};
