import x11, { type Geometry, type Resources, type XEvent } from 'x11';
import { createSignal, type Listen } from '../signal';
import { answerOf, type XConnection } from './connection';
import type { Rectangle } from './displays';

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export type Appearance = {
  isMaximized?: boolean;
  isOnTop?: boolean;
  /** Leaves the focus on the other window. */
  isQuiet?: boolean;
};

/** Controls one of the browser's windows through the X server, where the browser offers no way. */
export type NativeWindow = {
  id: number;
  /** Hands the window over to the window manager. Until then it is invisible. */
  show: (bounds: Rectangle, appearance: Appearance) => Promise<void>;
  setMinimumSize: (size: { width: number; height: number }) => void;
  /** In display pixels. The browser would use larger ones on a scaled desktop. */
  setBounds: (bounds: Rectangle) => Promise<void>;
  /** Sets the colour of the window until its page draws (it would be white), and a dark frame. */
  setDark: (background: string) => void;
  setAlwaysOnTop: (above: boolean) => Promise<void>;
  /** Through the window manager. The browser would show a hint about its keys over the picture. */
  setFullScreen: (full: boolean) => Promise<void>;
  focus: () => Promise<void>;
  /** The position of the page on the desktop. A busy browser would return an outdated one. */
  place: () => Promise<{ bounds: Rectangle; state: WindowState }>;
  /** Moved, resized, maximized, restored or minimised. */
  onChanged: Listen;
  forget: () => void;
};
export type NativeWindows = {
  /**
   * Resolves with the next window that this process creates, before it appears. Never resolves once `over` has settled.
   */
  holdNext: (processId: number, over: Promise<unknown>) => Promise<NativeWindow>;
};

/** The browser also creates small windows for its own purposes. */
const SMALLEST_PAGE_WINDOW = 100;
const LOCAL_PROCESS_ID = 2;
const FROM_A_PAGER = 2;
/** Some displays support transparent windows. */
const OPAQUE = 0xff000000;

const NORMAL_HINTS = { words: 18, flags: 0, x: 1, y: 2, minWidth: 5, minHeight: 6, gravity: 17 };
const USER_POSITION = 1;
const MINIMUM_SIZE = 16;
const GRAVITY = 512;
/** Positions refer to the page's corner, not the frame's, like the browser's own bounds. */
const STATIC_GRAVITY = 10;

const ALL_FOUR_BOUNDS = 0xf00;

const ACTIVE = '_NET_ACTIVE_WINDOW';
const FULL_SCREEN = '_NET_WM_STATE_FULLSCREEN';
const MAXIMIZED = ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ'];
/** A window is in the first state whose marks are all present. */
const STATES: [state: WindowState, marks: string[]][] = [
  ['minimized', ['_NET_WM_STATE_HIDDEN']],
  ['fullscreen', [FULL_SCREEN]],
  ['maximized', MAXIMIZED],
];

export const watchNativeWindows = async (connection: XConnection): Promise<NativeWindows> => {
  const { client, root } = connection;
  const resources = await connection.extension<Resources>('res');
  const { StructureNotify, SubstructureNotify, PropertyChange } = x11.eventMask;
  const normalHints = await connection.atom('WM_NORMAL_HINTS');
  const sizeHintsType = await connection.atom('WM_SIZE_HINTS');
  const stateAtom = await connection.atom('_NET_WM_STATE');
  const userTime = await connection.atom('_NET_WM_USER_TIME');
  const atomType = await connection.atom('ATOM');
  const cardinal = await connection.atom('CARDINAL');
  const frameVariant = await connection.atom('_GTK_THEME_VARIANT');
  const text = await connection.atom('UTF8_STRING');

  // A window inside an unmapped window is invisible, but its page still runs at full rate.
  const dark = client.AllocID();
  client.CreateWindow(dark, root, 0, 0, 4000, 4000, 0, 0, 1, 0, {
    overrideRedirect: true,
    eventMask: SubstructureNotify,
  });

  const changeHints = async (window: number, change: (words: Uint32Array) => boolean) => {
    const { data } = await connection.property(window, 'WM_NORMAL_HINTS');
    const words = new Uint32Array(NORMAL_HINTS.words);
    for (let index = 0; index * 4 < data.length && index < words.length; index++)
      words[index] = data.readUInt32LE(index * 4);
    if (change(words)) client.ChangeProperty(0, window, normalHints, sizeHintsType, 32, [...words]);
  };

  const createNativeWindow = (id: number): NativeWindow => {
    const changed = createSignal();
    let smallest: { width: number; height: number } | undefined;

    // The browser rewrites these hints with every change of size, so the minimum is set again each time.
    const keepMinimumSize = () =>
      changeHints(id, (words) => {
        if (!smallest) return false;
        const { width, height } = smallest;
        if (words[NORMAL_HINTS.minWidth] === width && words[NORMAL_HINTS.minHeight] === height) return false;
        words[NORMAL_HINTS.flags] = (words[NORMAL_HINTS.flags] ?? 0) | MINIMUM_SIZE;
        words[NORMAL_HINTS.minWidth] = width;
        words[NORMAL_HINTS.minHeight] = height;
        return true;
      }).catch(() => {});

    client.ChangeWindowAttributes(id, { eventMask: StructureNotify | PropertyChange });
    const forget = connection.onEvent((event) => {
      if (event.wid !== id) return;
      if (event.name === 'ConfigureNotify' || (event.name === 'PropertyNotify' && event.atom === stateAtom))
        changed.emit();
      if (event.name === 'PropertyNotify' && event.atom === normalHints) keepMinimumSize();
    });

    const readState = async (): Promise<WindowState> => {
      const { data } = await connection.property(id, '_NET_WM_STATE');
      const found = Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4));
      for (const [state, marks] of STATES) {
        const atoms = await Promise.all(marks.map(connection.atom));
        if (atoms.every((atom) => found.includes(atom))) return state;
      }
      return 'normal';
    };
    const changeState = async (add: boolean, state: string) =>
      connection.tellWindowManager(id, '_NET_WM_STATE', [add ? 1 : 0, await connection.atom(state), 0, 1]);

    return {
      id,
      show: async ({ x, y, width, height }, { isMaximized, isOnTop, isQuiet }) => {
        await changeHints(id, (words) => {
          words[NORMAL_HINTS.flags] = (words[NORMAL_HINTS.flags] ?? 0) | USER_POSITION | GRAVITY;
          words[NORMAL_HINTS.x] = x;
          words[NORMAL_HINTS.y] = y;
          words[NORMAL_HINTS.gravity] = STATIC_GRAVITY;
          return true;
        });
        const states = [...(isMaximized ? MAXIMIZED : []), ...(isOnTop ? ['_NET_WM_STATE_ABOVE'] : [])];
        const atoms = await Promise.all(states.map(connection.atom));
        if (atoms.length > 0) client.ChangeProperty(0, id, stateAtom, atomType, 32, atoms);
        // A user time of 0 makes the window manager leave the focus where it is.
        if (isQuiet) client.ChangeProperty(0, id, userTime, cardinal, 32, [0]);
        client.ConfigureWindow(id, { width, height });
        client.ReparentWindow(id, root, x, y);
        client.MapWindow(id);
      },
      setMinimumSize: (size) => {
        smallest = size;
        keepMinimumSize();
      },
      setBounds: ({ x, y, width, height }) => {
        const how = STATIC_GRAVITY | ALL_FOUR_BOUNDS | (FROM_A_PAGER << 12);
        return connection.tellWindowManager(id, '_NET_MOVERESIZE_WINDOW', [how, x >>> 0, y >>> 0, width, height]);
      },
      setDark: (background) => {
        client.ChangeWindowAttributes(id, { backgroundPixel: OPAQUE + Number.parseInt(background.slice(1), 16) });
        client.ChangeProperty(0, id, frameVariant, text, 8, Buffer.from('dark'));
      },
      setAlwaysOnTop: (above) => changeState(above, '_NET_WM_STATE_ABOVE'),
      setFullScreen: async (full) => {
        const active = (await connection.property(root, ACTIVE)).data;
        await changeState(full, FULL_SCREEN);
        const before = active.length >= 4 ? active.readUInt32LE(0) : 0;
        // Some window managers give the focus to a window that fills the display.
        if (full && before && before !== id) await connection.tellWindowManager(before, ACTIVE, [FROM_A_PAGER]);
      },
      focus: () => connection.tellWindowManager(id, ACTIVE, [FROM_A_PAGER]),
      place: async () => {
        const [{ width, height }, { destX: x, destY: y }, state] = await Promise.all([
          answerOf<Geometry>((answer) => client.GetGeometry(id, answer)),
          answerOf<{ destX: number; destY: number }>((answer) => client.TranslateCoordinates(id, root, 0, 0, answer)),
          readState(),
        ]);
        return { bounds: { x, y, width, height }, state };
      },
      onChanged: changed.listen,
      forget,
    };
  };

  const belongsTo = async (event: XEvent, processId: number): Promise<boolean> => {
    const owners = await answerOf<{ value: number[] }[]>((answer) =>
      resources.QueryClientIds([{ client: event.wid, mask: LOCAL_PROCESS_ID }], answer),
    ).catch(() => []);
    return owners.some(({ value }) => value[0] === processId);
  };

  return {
    holdNext: (processId, over) =>
      new Promise((resolve) => {
        const held = new Set<number>();
        let isOver = false;
        const take = (id: number, { width, height }: Pick<Geometry, 'width' | 'height'>) => {
          if (isOver || width < SMALLEST_PAGE_WINDOW || height < SMALLEST_PAGE_WINDOW) return;
          end();
          resolve(createNativeWindow(id));
        };
        const end = () => {
          isOver = true;
          stop();
        };
        const stop = connection.onEvent(async (event) => {
          if (event.name === 'ConfigureNotify' && held.has(event.wid1)) take(event.wid1, event);
          if (event.name !== 'CreateNotify' || event.parent !== root || event.overrideRedirect) return;
          if (!(await belongsTo(event, processId)) || isOver) return;
          held.add(event.wid);
          client.ReparentWindow(event.wid, dark, 0, 0);
          // A window that a page opens starts tiny, and gets its size before it would be shown.
          answerOf<Geometry>((answer) => client.GetGeometry(event.wid, answer)).then(
            (geometry) => take(event.wid, geometry),
            () => {},
          );
        });
        over.then(end);
      }),
  };
};
