import { expect, test } from 'vitest';
import { createChunkReader, type Message } from './chunks';

const readAll = (bytes: Buffer, pieceSize: number): Message[] => {
  const messages: Message[] = [];
  const read = createChunkReader((message) => messages.push(message));
  for (let at = 0; at < bytes.length; at += pieceSize) read(bytes.subarray(at, at + pieceSize));
  return messages;
};
const hex = (...parts: string[]) => Buffer.from(parts.join('').replaceAll(' ', ''), 'hex');

test.each([1, 7, 4096])('messages arrive whole, with their times, in pieces of %i bytes', (pieceSize) => {
  const picture = 'ab'.repeat(200);
  const bytes = hex(
    // A picture of 200 bytes at 1000 ms, interrupted by a sound.
    `04 0003e8 0000c8 09 01000000 ${picture.slice(0, 256)}`,
    '05 0003e9 000002 08 01000000 af01',
    `c4 ${picture.slice(256)}`,
    // 33 ms later, then as much later again.
    '44 000021 000001 09 17',
    'c4 27',
    // Larger chunks from here on.
    '02 000000 000004 01 00000000 00000100',
    // After four and a half hours a time needs four bytes, in each chunk of its message.
    `04 ffffff 000101 09 01000000 01000000 ${'cd'.repeat(256)}`,
    'c4 01000000 cd',
  );
  expect(readAll(bytes, pieceSize).map(({ type, atMs, bytes }) => [type, atMs, bytes.length])).toEqual([
    [8, 1001, 2],
    [9, 1000, 200],
    [9, 1033, 1],
    [9, 1066, 1],
    [9, 0x1000000, 257],
  ]);
});

test('without a stream key nobody can fill the memory, with one long message or with many', () => {
  const readShort = createChunkReader(
    () => {},
    () => 64 * 1024,
  );
  expect(() => readShort(hex('04 000000 010001 09 01000000'))).toThrow('too long');
  const begun = (id: number) =>
    hex((id + 3).toString(16).padStart(2, '0'), '000000 000100 09 01000000', '00'.repeat(128));
  const read = createChunkReader(() => {});
  for (let id = 0; id < 16; id++) read(begun(id));
  expect(() => read(begun(16))).toThrow('too many');
});

test('a chunk that continues nothing is refused', () => {
  expect(() => readAll(hex('c4 00'), 2)).toThrow();
});
