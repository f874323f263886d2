/**
 * Frees the memory of a buffer at once, and leaves the buffer empty. Otherwise the buffers pile up until a full garbage
 * collection, which frees thousands of them together and stops the thread for up to 100 ms. Only closing an object that
 * owns the buffer does this; after `transfer(0)` the browser still holds the memory.
 */
export const freeBuffer = (buffer: ArrayBuffer): void => {
  if (buffer.byteLength === 0) return;
  const oneSample = { format: 'u8', sampleRate: 48_000, numberOfChannels: 1, numberOfFrames: 1, timestamp: 0 } as const;
  new AudioData({ ...oneSample, data: buffer, transfer: [buffer] }).close();
};
