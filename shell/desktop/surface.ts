import { setTimeout as sleep } from 'node:timers/promises';
import type { Composite, Geometry, PointerPlace } from 'x11';
import { answerOf, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';
import type { Size, Target } from './jobs';

/** Where the pixels of a source lie at this moment. A minimised window has a size, but no pixels. */
export type View = Size & { pixels?: { drawable: number; x: number; y: number } };

/** A window or a display as something to take pictures of. */
export type Surface = {
  /** Whose changes count, and where the picture begins in it. */
  watched: () => { drawable: number; x: number; y: number };
  /** None when the source is gone. */
  view: () => Promise<View | undefined>;
  /** Where the mouse points in the picture; none while it is over something that covers the source. */
  pointedAt: () => Promise<{ x: number; y: number } | undefined>;
};

const VIEWABLE = 2;
const KEEP_SHOWING = 0;
/** Until an application has painted them, the covered parts of its window hold the picture of what covers them. */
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
 * The X server keeps a window's own pixels only when asked to, and until the one who asked has ended. They are whole
 * even while the Studio covers the window or a part of it lies beside the display.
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
      // A window gets other pixels with every new size and after every minimising.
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
