import type { Size } from '../../composition';

/** Each pixel has red, green, blue and 255. They are only valid until the next picture is read. */
export type DesktopPicture = Size & { pixels: Uint32Array<ArrayBuffer> };

const HEAD_BYTES = 24;

/**
 * Reads pictures from the capture helper's answer until the source is gone. Each message has six 32-bit words (the
 * picture's width and height, then x, y, width and height of a band) and the pixels of that band. A message without a
 * band completes a picture. A message without a picture says that the source is gone. Any other end is a failure.
 */
export async function* readPictures(body: ReadableStream<Uint8Array>): AsyncGenerator<DesktopPicture> {
  const reader = body.getReader({ mode: 'byob' });
  // Each read takes the buffer and returns it as a new object.
  const fill = async (given: ArrayBuffer, length: number): Promise<ArrayBuffer> => {
    let buffer = given;
    for (let filled = 0; filled < length; ) {
      const { value, done } = await reader.read(new Uint8Array(buffer, filled, length - filled));
      if (done) throw new Error('The capture helper has ended.');
      buffer = value.buffer;
      filled += value.byteLength;
    }
    return buffer;
  };

  let head = new ArrayBuffer(HEAD_BYTES);
  let band = new ArrayBuffer(0);
  let pixels = new Uint32Array();
  for (;;) {
    head = await fill(head, HEAD_BYTES);
    const [width = 0, height = 0, x = 0, y = 0, columns = 0, rows = 0] = new Uint32Array(head);
    if (width === 0) return;
    if (pixels.length !== width * height) {
      pixels = new Uint32Array(width * height);
      band = new ArrayBuffer(pixels.byteLength);
    }
    if (rows === 0) yield { width, height, pixels };
    band = await fill(band, columns * rows * 4);
    for (let row = 0; row < rows; row += 1)
      pixels.set(new Uint32Array(band, row * columns * 4, columns), (y + row) * width + x);
  }
}
