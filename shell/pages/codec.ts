/**
 * The format of messages between host and page. A message without bytes is plain JSON. Bytes follow the JSON text, so
 * that a recording chunk of several megabytes is never turned into text:
 * [length of the text, 4 bytes][{ message, lengths }][bytes]…
 * A message with files is sent as a file, so that the page does not have to read them. They arrive as bytes.
 */

type Marked = { $bytes: number };
const isMarked = (value: unknown): value is Marked => typeof value === 'object' && value !== null && '$bytes' in value;

type Block = Uint8Array | Blob;
const isFile = (value: unknown): value is Blob => value instanceof Blob;

const asBlock = (value: unknown): Block | undefined => {
  if (isFile(value)) return value;
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  return undefined;
};

const join = (parts: readonly Uint8Array[], room?: ArrayBuffer): Uint8Array<ArrayBuffer> => {
  const total = parts.reduce((sum, { byteLength }) => sum + byteLength, 0);
  const frame = room && total <= room.byteLength ? new Uint8Array(room, 0, total) : new Uint8Array(total);
  let offset = 0;
  for (const part of parts) {
    frame.set(part, offset);
    offset += part.byteLength;
  }
  return frame;
};

/** Writes bytes into `room` if they fit. They are then valid until its next use. */
export const encode = (message: object, room?: ArrayBuffer): string | Uint8Array<ArrayBuffer> | Blob => {
  const blocks: Block[] = [];
  const mark = (value: unknown) => {
    const block = asBlock(value);
    return block ? { $bytes: blocks.push(block) - 1 } : value;
  };
  // Marks the values when their parent is written. When a Buffer's own turn comes, it has already been turned into a
  // list of numbers.
  const text = JSON.stringify(message, (_key, value: unknown) => {
    if (Array.isArray(value)) return value.map(mark);
    if (typeof value !== 'object' || value === null || !Object.values(value).some(asBlock)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, held]) => [name, mark(held)]));
  });
  if (blocks.length === 0) return text;

  const lengths = blocks.map((block) => (isFile(block) ? block.size : block.byteLength));
  const head = new TextEncoder().encode(`{"lengths":${JSON.stringify(lengths)},"message":${text}}`);
  const headLength = new Uint8Array(4);
  new DataView(headLength.buffer).setUint32(0, head.byteLength);
  const parts: Block[] = [headLength, head, ...blocks];
  return parts.some(isFile) ? new Blob(parts as (Uint8Array<ArrayBuffer> | Blob)[]) : join(parts as Uint8Array[], room);
};

/** The decoded bytes are views of `received`. */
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
