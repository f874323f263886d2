/** The format in which the sound of other programs travels from the capture helper to the page that mixes it. */

const HEAD_BYTES = 8;

/** The stream's number and sample rate, then its stereo samples. A message without samples ends the stream. */
export const writeSound = (stream: number, rate: number, samples: Uint8Array = new Uint8Array()): Uint8Array => {
  const message = new Uint8Array(HEAD_BYTES + samples.length);
  const head = new DataView(message.buffer);
  head.setUint32(0, stream, true);
  head.setUint32(4, rate, true);
  message.set(samples, HEAD_BYTES);
  return message;
};

export const readSound = (message: ArrayBuffer) => {
  const head = new DataView(message);
  return {
    stream: head.getUint32(0, true),
    rate: head.getUint32(4, true),
    samples: new Float32Array(message, HEAD_BYTES),
  };
};
