import type { Browser, OpenedWindow } from './chromium/browser';
import { BROWSER_ENDED, type ControlledPage, createPage, type Page, type PageBridge } from './pages/page';
import type { PageServer } from './pages/pageServer';
import { createSignal, type Listen } from './signal';
import type { Displays, Rectangle } from './x11/displays';
import type { NativeWindow, WindowState } from './x11/nativeWindows';

type Size = { width: number; height: number };

export type WindowOptions = {
  /** Without a position the window is centred on the primary display. */
  bounds: { width: number; height: number; x?: number; y?: number };
  /** In pixels of the page. */
  minimumSize?: Size;
  maximized?: boolean;
  backgroundColor: string;
  /**
   * The window whose page opens this one. Both then share a process, so this one can show content that the other holds.
   */
  opener?: StudioWindow;
  origin: string;
  bridge?: PageBridge;
  mayNavigate: (address: string) => boolean;
};

export type CloseQuestion = { keepOpen: () => void };

/** A window of the Studio. It is hidden until `show`, and outlives the page and the browser that draw it. */
export type StudioWindow = {
  page: Page;
  /** `isQuiet` leaves the focus where it is. */
  show: (options?: { isQuiet?: boolean }) => void;
  focus: () => void;
  restore: () => void;
  maximize: () => void;
  setFullScreen: (full: boolean) => void;
  setAlwaysOnTop: (above: boolean) => void;
  setBounds: (bounds: Rectangle) => void;
  bounds: () => Rectangle;
  /** How many display pixels one page pixel takes. */
  scale: () => number;
  /** The bounds that the window returns to when it is no longer maximized. */
  normalBounds: () => Rectangle;
  isMaximized: () => boolean;
  isMinimized: () => boolean;
  isFullScreen: () => boolean;
  isVisible: () => boolean;
  isDestroyed: () => boolean;
  /** Asks first: a listener may keep the window open. */
  close: () => void;
  destroy: () => void;
  onClose: Listen<[question: CloseQuestion]>;
  onClosed: Listen;
  /** The browser could not open the window, even after a retry. */
  onOpenFailed: Listen<[error: Error]>;
  /** Moved, resized, maximized, minimised, restored, or full screen entered or left. */
  onBoundsChanged: Listen;
};

type Surface = OpenedWindow & { windowId: number; native: NativeWindow; isShown: boolean };

type Given = { browser: Browser; server: PageServer; displays: Displays };

export type StudioWindows = {
  open: (options: WindowOptions) => StudioWindow;
  all: () => StudioWindow[];
  onOpened: Listen<[window: StudioWindow]>;
};

const OPENING_PATH = '/opening/';
const CHANGES_WITHIN_MS = 50;
/** The title bar that the window manager draws above the page. */
const TITLE_BAR_HEIGHT = 40;

const centred = (size: { width: number; height: number }, area: Rectangle | undefined): Rectangle => {
  if (!area) return { x: 0, y: 0, ...size };
  const width = Math.min(size.width, area.width);
  const height = Math.min(size.height, area.height);
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
    width,
    height,
  };
};

export const createWindows = ({ browser, server, displays }: Given): StudioWindows => {
  const windows = new Map<StudioWindow, { lose: () => void; openWindow: ControlledPage['openWindow'] }>();
  const openedSignal = createSignal<[StudioWindow]>();
  let lastOpening = 0;

  server.serve(OPENING_PATH, () => ({
    status: 200,
    headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' },
    body: '<!doctype html><title>VarNelo Studio</title><body style="background:#050712">',
  }));
  browser.onLost(() => {
    for (const { lose } of windows.values()) lose();
  });

  /** A desktop does not maximize a window whose minimum size exceeds the display. */
  const smallestOnDisplay = ({ width, height }: Size, scale: number): Size => {
    const areas = displays.list().map(({ workArea }) => workArea);
    return {
      width: Math.min(width * scale, ...areas.map((area) => area.width)),
      height: Math.min(height * scale, ...areas.map((area) => area.height - TITLE_BAR_HEIGHT)),
    };
  };

  const open = (options: WindowOptions): StudioWindow => {
    const { x, y, ...size } = options.bounds;
    const close = createSignal<[CloseQuestion]>();
    const closed = createSignal();
    const openFailed = createSignal<[Error]>();
    const boundsChanged = createSignal();
    const page: ControlledPage = createPage({
      server,
      ...options,
      asksBeforeClosing: options.opener === undefined,
      needBrowser: () => needSurface(),
    });

    const primary = displays.list().find(({ isPrimary }) => isPrimary);
    let normalBounds: Rectangle =
      x === undefined || y === undefined ? centred(size, primary?.workArea) : { x, y, ...size };
    let bounds = normalBounds;
    let state: WindowState = options.maximized ? 'maximized' : 'normal';
    let visible = false;
    let isQuiet = false;
    let isOnTop = false;
    let destroyed = false;
    let surface: Promise<Surface> | undefined;
    let scale = 1;
    let isOpen = false;
    let isReadingDue = false;

    const withSurface = (act: (surface: Surface) => unknown) => {
      // A window that has just been destroyed, or whose browser is gone, needs no change.
      surface?.then(act).catch(() => {});
    };
    const mayClose = () => {
      let kept = false;
      close.emit({
        keepOpen: () => {
          kept = true;
        },
      });
      return !kept;
    };
    const setState = (windowState: WindowState) =>
      withSurface(({ devtools, windowId }) =>
        devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState } }),
      );

    const readBounds = async ({ native, isShown }: Surface) => {
      if (!isShown) return;
      const now = await native.place();
      if (JSON.stringify(now) === JSON.stringify({ bounds, state })) return;
      ({ bounds, state } = now);
      if (state === 'normal') normalBounds = bounds;
      boundsChanged.emit();
    };
    /** A change arrives in several steps. Reading between them would combine the old state with the new size. */
    const readBoundsSoon = (of: Surface) => {
      if (isReadingDue) return;
      isReadingDue = true;
      setTimeout(() => {
        isReadingDue = false;
        readBounds(of).catch(() => {});
      }, CHANGES_WITHIN_MS);
    };

    const finish = () => {
      if (destroyed) return;
      destroyed = true;
      page.dispose();
      withSurface(({ native }) => native.forget());
      windows.delete(window);
      closed.emit();
    };

    const takeOver = async (opened: OpenedWindow): Promise<Surface> => {
      const { devtools, targetId, native } = opened;
      const [{ windowId }] = await Promise.all([
        devtools.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId }),
        page.attach(opened),
      ]);
      const { minimumSize, backgroundColor } = options;
      native.setDark(backgroundColor);
      scale = await page.readScale();
      if (minimumSize) native.setMinimumSize(smallestOnDisplay(minimumSize, scale));
      const made: Surface = { ...opened, windowId, isShown: false };
      native.onChanged(() => readBoundsSoon(made));
      devtools.onEvent(({ method, params }) => {
        if (method === 'Target.targetDestroyed' && params.targetId === targetId) finish();
      });
      isOpen = true;
      if (visible) present(made).catch(() => {});
      return made;
    };
    /** Opens the window in the browser, and opens it again after the browser has died. */
    const needSurface = (): Promise<Surface> => {
      const { opener } = options;
      const openFromPage =
        opener &&
        (async (address: string) => {
          await windows.get(opener)?.openWindow(address, normalBounds);
        });
      surface ??= browser
        .openWindow(`${options.origin}${OPENING_PATH}${++lastOpening}`, takeOver, openFromPage)
        .catch((error: Error) => {
          surface = undefined;
          if (!destroyed) openFailed.emit(error);
          throw error;
        });
      return surface;
    };

    const present = async (shown: Surface) => {
      const area = displays.list().find(({ bounds: { x: left, y: top, width, height } }) => {
        const middle = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
        return middle.x >= left && middle.x < left + width && middle.y >= top && middle.y < top + height;
      })?.workArea;
      // The window gets its final size immediately, so that the page is drawn once. The window manager keeps the normal
      // size.
      const isMaximized = state === 'maximized';
      const isFullScreen = state === 'fullscreen';
      await shown.native.show(normalBounds, { isMaximized, isOnTop, isQuiet });
      shown.isShown = true;
      if (isMaximized && area) bounds = area;
      // Full screen comes last: the window fills the display on which the window manager has put it.
      if (isFullScreen) await shown.native.setFullScreen(true);
      if (!isQuiet) await shown.native.focus();
    };

    const window: StudioWindow = {
      page,
      show: (options = {}) => {
        if (visible || destroyed) return;
        visible = true;
        isQuiet = options.isQuiet === true;
        withSurface(present);
      },
      focus: () => withSurface(({ native }) => native.focus()),
      restore: () => {
        if (state === 'fullscreen') withSurface(({ native }) => native.setFullScreen(false));
        else setState('normal');
      },
      maximize: () => {
        if (visible) setState('maximized');
        else state = 'maximized';
      },
      setFullScreen: (full) => {
        if (visible) withSurface(({ native }) => native.setFullScreen(full));
        else state = full ? 'fullscreen' : 'normal';
      },
      setAlwaysOnTop: (above) => {
        isOnTop = above;
        if (visible) withSurface(({ native }) => native.setAlwaysOnTop(above));
      },
      setBounds: (wanted) => {
        if (visible) withSurface(({ native }) => native.setBounds(wanted));
        else {
          normalBounds = wanted;
          bounds = wanted;
        }
      },
      bounds: () => bounds,
      scale: () => scale,
      normalBounds: () => normalBounds,
      isMaximized: () => state === 'maximized',
      isMinimized: () => state === 'minimized',
      isFullScreen: () => state === 'fullscreen',
      isVisible: () => visible,
      isDestroyed: () => destroyed,
      close: () => {
        if (mayClose()) window.destroy();
      },
      destroy: () => {
        if (destroyed) return;
        withSurface(({ devtools, targetId }) => devtools.send('Target.closeTarget', { targetId }));
        finish();
      },
      onClose: close.listen,
      onClosed: closed.listen,
      onOpenFailed: openFailed.listen,
      onBoundsChanged: boundsChanged.listen,
    };

    page.onCloseAsked(async (answer) => {
      // Listeners that save the bounds need the latest ones.
      await surface?.then(readBounds).catch(() => {});
      answer(mayClose());
    });
    needSurface().catch(() => {});
    windows.set(window, {
      openWindow: page.openWindow,
      // Only the browser is gone, not the window: loading the page again opens both. A window that is still opening
      // retries by itself.
      lose: () => {
        if (!isOpen) return;
        isOpen = false;
        surface = undefined;
        page.lose(BROWSER_ENDED);
      },
    });
    openedSignal.emit(window);
    return window;
  };

  return { open, all: () => [...windows.keys()], onOpened: openedSignal.listen };
};
