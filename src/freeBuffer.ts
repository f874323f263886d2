/**
 * Gives the memory of a buffer back now, and leaves the buffer empty. One that the browser has made or read otherwise
 * stays until a full collection, which frees thousands in one go and stops the thread for up to 100 ms. Handing it to
 * something that can be closed is the only way: `transfer(0)` leaves the browser's own hold on it.
 */
export const freeBuffer = (buffer: ArrayBuffer): void => {
  if (buffer.byteLength === 0) return;
  const oneSample = { format: 'u8', sampleRate: 48_000, numberOfChannels: 1, numberOfFrames: 1, timestamp: 0 } as const;
  new AudioData({ ...oneSample, data: buffer, transfer: [buffer] }).close();
};
