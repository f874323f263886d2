import type { Size } from '../../composition';

/** Blue, green, red and an unused byte for each pixel. They are valid until the next picture is asked for. */
export type DesktopPicture = Size & { pixels: ArrayBuffer };

const HEAD_BYTES = 16;

/**
 * The pictures in the capture helper's answer, until the source is gone. Each message is four words of 32 bits (width,
 * height, top, rows) and those rows, which are read straight into their place in the picture. A message without rows
 * completes a picture, one without a width says that the source is gone. Any other end is a failure.
 */
export async function* readPictures(body: ReadableStream<Uint8Array>): AsyncGenerator<DesktopPicture> {
  const reader = body.getReader({ mode: 'byob' });
  // Each reading takes the buffer away and gives it back as another object.
  const fill = async (given: ArrayBuffer, from: number, length: number): Promise<ArrayBuffer> => {
    let buffer = given;
    for (let filled = 0; filled < length; ) {
      const { value, done } = await reader.read(new Uint8Array(buffer, from + filled, length - filled));
      if (done) throw new Error('The capture helper has ended.');
      buffer = value.buffer;
      filled += value.byteLength;
    }
    return buffer;
  };

  let head = new ArrayBuffer(HEAD_BYTES);
  let pixels = new ArrayBuffer(0);
  for (;;) {
    head = await fill(head, 0, HEAD_BYTES);
    const [width = 0, height = 0, top = 0, rows = 0] = new Uint32Array(head);
    if (width === 0) return;
    const rowBytes = width * 4;
    if (pixels.byteLength !== height * rowBytes) pixels = new ArrayBuffer(height * rowBytes);
    if (rows > 0) pixels = await fill(pixels, top * rowBytes, rows * rowBytes);
    else yield { width, height, pixels };
  }
}
