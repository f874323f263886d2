import type { CursorImage, Fixes } from 'x11';
import { answerOf, type XConnection } from '../x11/connection';
import { type Band, bandsOf } from './bands';
import { watchDamage } from './damage';
import type { Size } from './jobs';
import { createPixelReader } from './pixels';
import { drawPointer, isSamePointer, type Pointer } from './pointer';
import type { Surface } from './surface';

/** What is new since the last look. The pixels of a band must be used before those of the next are read. */
export type Change = Size & { bands: Band[]; read: (band: Band) => Promise<Uint8Array> };

const OPAQUE = 0xff << 24;

/** Programs leave what they like in the unused byte of a pixel, and the browser takes it for its transparency. */
const makeOpaque = ({ buffer, byteOffset, length }: Uint8Array) => {
  const words = new Int32Array(buffer, byteOffset, length / 4);
  for (let at = 0; at < words.length; at++) words[at] = (words[at] ?? 0) | OPAQUE;
};

/** Follows a surface. The function that it gives answers none once the source is gone. */
export const watchChanges = async (connection: XConnection, surface: Surface) => {
  const fixes = await connection.extension<Fixes>('fixes');
  const [takeDamage, readPixels] = await Promise.all([watchDamage(connection, surface), createPixelReader(connection)]);

  /** What the receiver holds. Without a place it needs the whole picture. */
  let sent: Size & { place?: string; pointer?: Pointer | undefined } = { width: 0, height: 0 };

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
    if (place !== sent.place) changed.push({ y: 0, height });
    if (!isSamePointer(pointer, sent.pointer)) changed.push(...[pointer, sent.pointer].flatMap((one) => one ?? []));
    sent = { width, height, place, pointer };

    const read = async (band: Band) => {
      const part = { x: pixels.x, y: pixels.y + band.top, width, height: band.rows };
      const rows = await readPixels(pixels.drawable, part).catch((error: unknown) => {
        sent = { width, height };
        throw error;
      });
      makeOpaque(rows);
      if (pointer) drawPointer(pointer, rows, width, band);
      return rows;
    };
    return { width, height, bands: bandsOf(changed, height), read };
  };
};
