/** Reads a stream in pieces of known lengths. Each reading takes the buffer away and gives it back as another object. */
export const createByteReader = (body: ReadableStream<Uint8Array>, lost: string) => {
  const reader = body.getReader({ mode: 'byob' });
  return async (given: ArrayBuffer, length: number): Promise<ArrayBuffer> => {
    let buffer = given;
    for (let filled = 0; filled < length; ) {
      const { value, done } = await reader.read(new Uint8Array(buffer, filled, length - filled));
      if (done) throw new Error(lost);
      buffer = value.buffer;
      filled += value.byteLength;
    }
    return buffer;
  };
};
