import { setTimeout as sleep } from 'node:timers/promises';
import type { Composite, Geometry, PointerPlace } from 'x11';
import { answerOf, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';
import type { Size, Target } from './jobs';

/** Where the pixels of a source currently are. A minimised window has a size, but no pixels. */
export type View = Size & { pixels?: { drawable: number; x: number; y: number } };

/** A window or a display that can be captured. */
export type Surface = {
  /** The drawable whose changes count, and where the picture begins in it. */
  watched: () => { drawable: number; x: number; y: number };
  /** `undefined` when the source is gone. */
  view: () => Promise<View | undefined>;
  /** The position of the mouse in the picture; `undefined` while something covers the source there. */
  pointedAt: () => Promise<{ x: number; y: number } | undefined>;
};

const VIEWABLE = 2;
const KEEP_SHOWING = 0;
/** Until the application has repainted its window, the covered parts still show what covers them. */
const REPAINT_MS = 200;

const pointerIn = ({ client }: XConnection, window: number) =>
  answerOf<PointerPlace>((answer) => client.QueryPointer(window, answer));

export const displaySurface = (connection: XConnection, areaNow: () => Rectangle | undefined): Surface => ({
  watched: () => ({ drawable: connection.root, x: areaNow()?.x ?? 0, y: areaNow()?.y ?? 0 }),
  view: async () => {
    const area = areaNow();
    return (
      area && { width: area.width, height: area.height, pixels: { drawable: connection.root, x: area.x, y: area.y } }
    );
  },
  pointedAt: async () => {
    const { rootX, rootY } = await pointerIn(connection, connection.root);
    const area = areaNow();
    return area && { x: rootX - area.x, y: rootY - area.y };
  },
});

/**
 * The X server keeps a window's own pixels only on request, and until the requesting client ends. They are complete
 * even where the Studio covers the window or where it extends beyond the display.
 */
export const windowSurface = async (connection: XConnection, window: number): Promise<Surface> => {
  const { client } = connection;
  const composite = await connection.extension<Composite>('composite');
  const pixmap = client.AllocID();
  composite.RedirectWindow(window, KEEP_SHOWING);
  await sleep(REPAINT_MS);

  return {
    watched: () => ({ drawable: window, x: 0, y: 0 }),
    view: async () => {
      // A window gets new pixel memory with every change of size and after every minimising.
      client.FreePixmap(pixmap);
      composite.NameWindowPixmap(window, pixmap);
      const found = await Promise.all([
        answerOf<Geometry>((answer) => client.GetGeometry(window, answer)),
        answerOf<{ mapState: number }>((answer) => client.GetWindowAttributes(window, answer)),
      ]).catch(() => undefined);
      if (!found) return undefined;
      const [{ width, height, borderWidth }, { mapState }] = found;
      if (mapState !== VIEWABLE) return { width, height };
      return { width, height, pixels: { drawable: pixmap, x: borderWidth, y: borderWidth } };
    },
    pointedAt: async () => {
      const { parent } = await answerOf<{ parent: number }>((answer) => client.QueryTree(window, answer));
      const [inFrame, inWindow] = await Promise.all([pointerIn(connection, parent), pointerIn(connection, window)]);
      return inFrame.child === window ? { x: inWindow.childX, y: inWindow.childY } : undefined;
    },
  };
};

export const openSurface = async (connection: XConnection, target: Target): Promise<Surface> =>
  'window' in target ? windowSurface(connection, target.window) : displaySurface(connection, () => target.area);
