/*
 * Sends messages through `encode` and `decode` in the three forms they can take: a byte frame, a
 * Blob when files are inside, and plain JSON text.
 */
import { expect, test } from 'vitest';
import { decode, encode } from './codec';

test('bytes arrive as bytes, anywhere in a message', () => {
  const chunk = new Uint8Array(3_000_000).fill(7);
  const frame = encode({ channel: 'a', payload: { chunk, more: [{ small: Buffer.from([1, 2]) }], text: 'ü' } });
  expect(frame).toBeInstanceOf(Uint8Array);
  // Leaves less than 200 bytes for everything but the chunk, which fails if bytes are ever written
  // as text.
  expect((frame as Uint8Array).byteLength).toBeLessThan(3_000_200);
  // A frame that arrives inside a larger buffer must not be read from the start of that buffer.
  const received = new Uint8Array((frame as Uint8Array).byteLength + 5);
  // The view starts at byte 5, so `decode` has to respect `byteOffset` when it reads the head's
  // length.
  received.set(frame as Uint8Array, 5);
  const message = decode(received.subarray(5)) as { payload: { chunk: Uint8Array; more: unknown[]; text: string } };
  expect(message.payload.chunk.byteLength).toBe(3_000_000);
  expect(message.payload.more).toEqual([{ small: new Uint8Array([1, 2]) }]);
  expect(message.payload.text).toBe('ü');
});

test('a message with files is sent as a file, and arrives with their bytes', async () => {
  const shots = [1, 2].map((value) => ({ name: `${value}.png`, bytes: new File([Uint8Array.of(value, 9)], 'shot') }));
  // The 1000 bytes of room would be enough, but a file's content cannot be copied synchronously,
  // so the result is a Blob regardless.
  const written = encode({ payload: { shots } }, new ArrayBuffer(1000)) as Blob;
  expect(written).toBeInstanceOf(Blob);
  expect(decode(new Uint8Array(await written.arrayBuffer()))).toEqual({
    payload: { shots: [1, 2].map((value) => ({ name: `${value}.png`, bytes: Uint8Array.of(value, 9) })) },
  });
});

test('a message without bytes is plain JSON', () => {
  expect(encode({ a: 1 })).toBe('{"a":1}');
  expect(decode('{"a":1}')).toEqual({ a: 1 });
});
