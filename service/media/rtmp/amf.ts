/** AMF, the format of the commands between an encoder and an RTMP server. */

export type AmfValue = number | boolean | string | null | { readonly [member: string]: AmfValue };

const NUMBER = 0;
const BOOLEAN = 1;
const TEXT = 2;
const RECORD = 3;
const NULL = 5;
const UNDEFINED = 6;
const LIST_BY_NAME = 8;

/**
 * Writes a text after its length in two bytes: "ab" becomes 00 02 61 62. The length counts UTF-8
 * bytes, not characters, and `writeUInt16BE` throws above 65,535.
 */
const nameBytes = (text: string): Buffer => {
  const bytes = Buffer.from(text);
  const length = Buffer.alloc(2);
  length.writeUInt16BE(bytes.length);
  return Buffer.concat([length, bytes]);
};

const valueBytes = (value: AmfValue): Buffer => {
  if (value === null) return Buffer.from([NULL]);
  if (typeof value === 'boolean') return Buffer.from([BOOLEAN, value ? 1 : 0]);
  if (typeof value === 'string') return Buffer.concat([Buffer.from([TEXT]), nameBytes(value)]);
  if (typeof value === 'number') {
    // Byte 0 stays zero, which is already the kind `NUMBER`; the double fills bytes 1 to 8.
    const bytes = Buffer.alloc(9);
    bytes.writeDoubleBE(value, 1);
    return bytes;
  }
  const members = Object.entries(value).flatMap(([name, member]) => [nameBytes(name), valueBytes(member)]);
  // A record has no count of its members. An empty name, 00 00, and the byte 9 mark its end, where
  // `readRecord` stops.
  return Buffer.concat([Buffer.from([RECORD]), ...members, Buffer.from([0, 0, 9])]);
};

export const writeAmf = (...values: AmfValue[]): Buffer => Buffer.concat(values.map(valueBytes));

/** Throws when the bytes end early or hold a kind of value that no command needs. */
export const readAmf = (bytes: Buffer): AmfValue[] => {
  let at = 0;
  // Moves past `length` bytes and returns where they began, so that a read and its step fit into
  // one expression.
  const skip = (length: number): number => {
    at += length;
    return at - length;
  };
  const readName = (): string => {
    const length = bytes.readUInt16BE(skip(2));
    // Arguments are evaluated from left to right, so `at` is already the end of the text when it
    // is passed.
    return bytes.toString('utf8', skip(length), at);
  };
  const readRecord = (): AmfValue => {
    const members: [string, AmfValue][] = [];
    for (let name = readName(); name; name = readName()) members.push([name, readValue()]);
    // The empty name has been read by now; this passes the end byte after it.
    skip(1);
    return Object.fromEntries(members);
  };
  const readValue = (): AmfValue => {
    const kind = bytes.readUInt8(skip(1));
    if (kind === NUMBER) return bytes.readDoubleBE(skip(8));
    if (kind === BOOLEAN) return bytes.readUInt8(skip(1)) !== 0;
    if (kind === TEXT) return readName();
    // `AmfValue` has no undefined, so both kinds become null and still keep their position among
    // the values.
    if (kind === NULL || kind === UNDEFINED) return null;
    // Four more bytes stand before the members here. They are not needed, because the list ends
    // like a record.
    if (kind === LIST_BY_NAME) skip(4);
    if (kind === RECORD || kind === LIST_BY_NAME) return readRecord();
    throw new Error(`A command holds a value of the unknown kind ${kind}.`);
  };
  const values: AmfValue[] = [];
  while (at < bytes.length) values.push(readValue());
  return values;
};
