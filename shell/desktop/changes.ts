import type { CursorImage, Fixes } from 'x11';
import { answerOf, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';
import { bandsOf } from './bands';
import { watchDamage } from './damage';
import type { Size } from './jobs';
import { createPixelReader } from './pixels';
import { drawPointer, isSamePointer, type Pointer } from './pointer';
import type { Surface } from './surface';

/** The changes since the last call. Use the pixels of one band before you read the next. */
export type Change = Size & { bands: Rectangle[]; read: (band: Rectangle) => Promise<Uint8Array> };

const OPAQUE = 0xff << 24;

/**
 * The browser copies red, green, blue and alpha as they are. In any other order it would convert the whole picture for
 * each change. Programs leave arbitrary values in the fourth byte.
 */
const turnIntoRgba = ({ buffer, byteOffset, length }: Uint8Array) => {
  const words = new Int32Array(buffer, byteOffset, length / 4);
  for (let at = 0; at < words.length; at++) {
    const word = words[at] as number;
    words[at] = OPAQUE | ((word & 0xff) << 16) | (word & 0xff00) | ((word >> 16) & 0xff);
  }
};

/** Follows a surface. The returned function gives `undefined` once the source is gone. */
export const watchChanges = async (connection: XConnection, surface: Surface) => {
  const fixes = await connection.extension<Fixes>('fixes');
  const [takeDamage, readPixels] = await Promise.all([watchDamage(connection, surface), createPixelReader(connection)]);

  /** The picture that the receiver has. Without a place, it needs the whole picture again. */
  let sent: Size & { place?: string; pointer?: Pointer } = { width: 0, height: 0 };

  const findPointer = async (): Promise<Pointer | undefined> => {
    const [tip, image] = await Promise.all([surface.pointedAt(), answerOf<CursorImage>(fixes.GetCursorImage)]);
    if (!tip) return undefined;
    const { width, height, xhot, yhot, cursorSerial, cursorImage } = image;
    return { x: tip.x - xhot, y: tip.y - yhot, width, height, shape: cursorSerial, pixels: cursorImage };
  };

  return async (): Promise<Change | undefined> => {
    const [changed, view, pointer] = await Promise.all([
      takeDamage(),
      surface.view(),
      findPointer().catch(() => undefined),
    ]);
    if (!view) return undefined;
    const { width, height, pixels } = view;
    if (!pixels) {
      // A minimised window keeps its last picture.
      sent = { width: sent.width || width, height: sent.height || height };
      return { ...sent, bands: [], read: async () => new Uint8Array() };
    }

    const place = `${width}x${height}+${pixels.x}+${pixels.y}`;
    if (place !== sent.place) changed.push({ x: 0, y: 0, width, height });
    if (!isSamePointer(pointer, sent.pointer)) changed.push(...[pointer, sent.pointer].flatMap((one) => one ?? []));
    sent = { width, height, place, pointer };

    const read = async (band: Rectangle) => {
      const part = { ...band, x: pixels.x + band.x, y: pixels.y + band.y };
      const rows = await readPixels(pixels.drawable, part).catch((error: unknown) => {
        sent = { width, height };
        throw error;
      });
      if (pointer) drawPointer(pointer, rows, band);
      turnIntoRgba(rows);
      return rows;
    };
    return { width, height, bands: bandsOf(changed, view), read };
  };
};
