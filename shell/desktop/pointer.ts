import type { Rectangle } from '../x11/displays';

/** The mouse pointer in a picture. Its pixels are blue, green, red and alpha, with premultiplied alpha. */
export type Pointer = Rectangle & { shape: number; pixels: Uint8Array };

export const isSamePointer = (one: Pointer | undefined, other: Pointer | undefined): boolean =>
  one?.x === other?.x && one?.y === other?.y && one?.shape === other?.shape;

/** Draws the pointer, which the X server leaves out of every picture. `pixels` are those of `band`. */
export const drawPointer = (pointer: Pointer, pixels: Uint8Array, band: Rectangle): void => {
  const right = Math.min(band.x + band.width, pointer.x + pointer.width);
  const bottom = Math.min(band.y + band.height, pointer.y + pointer.height);
  for (let y = Math.max(band.y, pointer.y); y < bottom; y++) {
    for (let x = Math.max(band.x, pointer.x); x < right; x++) {
      const from = ((y - pointer.y) * pointer.width + x - pointer.x) * 4;
      const to = ((y - band.y) * band.width + x - band.x) * 4;
      const kept = 1 - (pointer.pixels[from + 3] ?? 0) / 255;
      for (let colour = 0; colour < 3; colour++)
        pixels[to + colour] = Math.min(255, (pointer.pixels[from + colour] ?? 0) + (pixels[to + colour] ?? 0) * kept);
    }
  }
};
