/*
 * Lays faint grey noise over a picture that is already drawn. One opaque tile of random pixels is
 * made on first use and kept, then repeated across the whole canvas on every call.
 */
import { type DrawingContext, keepingState, openPixelCanvas } from '../../drawing';

const TILE_SIZE = 256;
const BRIGHTEST = 6;

let tile: ImageBitmap | undefined;

const makeTile = (): ImageBitmap => {
  const pixels = new ImageData(TILE_SIZE, TILE_SIZE);
  for (let at = 0; at < pixels.data.length; at += 4) {
    pixels.data.fill(Math.round(Math.random() * BRIGHTEST), at, at + 3);
    pixels.data[at + 3] = 255;
  }
  const context = openPixelCanvas(pixels);
  context.putImageData(pixels, 0, 0);
  return context.canvas.transferToImageBitmap();
};

/** Another offset in every frame, so that the encoder cannot predict it. */
export const paintGrain = (context: DrawingContext): void => {
  tile ??= makeTile();
  const grain = tile;
  // From 0 down to -255, so the first tile always covers the canvas edge.
  const offset = () => -Math.floor(Math.random() * TILE_SIZE);
  const left = offset();
  keepingState(context, () => {
    // Adds the tile's 0 to 6 to each channel, so pixels only get brighter.
    context.globalCompositeOperation = 'lighter';
    for (let y = offset(); y < context.canvas.height; y += TILE_SIZE)
      for (let x = left; x < context.canvas.width; x += TILE_SIZE) context.drawImage(grain, x, y);
  });
};
