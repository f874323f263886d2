import { call, event, message, type Result } from '../declaration';

export type WebOverlayRequest = {
  id: string;
  url: string;
  width: number;
  height: number;
  refreshSeconds: number;
  interactive: boolean;
};
/**
 * `pictures`: the address from which a worker of the page reads the pictures, again after every reload. They do not
 * pass through the bridge.
 */
export type OpenedWebOverlay = Result<{
  id: string;
  url: string;
  width: number;
  height: number;
  pictures: string;
  /** The page was already running, and was left alone. */
  reused?: true;
  /** What is wrong with a page that is already running. */
  error?: string;
}>;

export type WebOverlayMouseEvent = {
  type: 'mouseDown' | 'mouseUp' | 'mouseMove' | 'mouseEnter' | 'mouseLeave';
  /** In whole pixels of the page. */
  x: number;
  y: number;
  modifiers: string[];
  button?: 'left' | 'middle' | 'right';
  clickCount?: number;
};
export type WebOverlayWheelEvent = {
  type: 'mouseWheel';
  x: number;
  y: number;
  deltaX: number;
  deltaY: number;
  canScroll: true;
  modifiers: string[];
};
export type WebOverlayKeyEvent = { type: 'keyDown' | 'char' | 'keyUp'; keyCode: string; modifiers: string[] };
export type WebOverlayInputEvent = WebOverlayMouseEvent | WebOverlayWheelEvent | WebOverlayKeyEvent;

/** A page that was used before, with its last settings. */
export type WebLibraryItem = {
  url: string;
  name: string;
  width: number;
  height: number;
  refreshSeconds: number;
  reloadOnSceneActivation: boolean;
  interactive: boolean;
  usedAtMs: number;
};

/** Web pages that run in the host and are shown in the program. */
export const webOverlay = {
  domain: 'web-overlay',
  members: {
    open: call<WebOverlayRequest, OpenedWebOverlay>(),
    reload: call<{ id: string }>(),
    setRefresh: call<{ id: string; refreshSeconds: number }, Result<{ seconds: number }>>(),
    setInteractive: call<{ id: string; interactive: boolean }, Result<{ interactive: boolean }>>(),
    close: call<{ id: string }, { ok: true; closed: boolean }>(),
    /** Closes every overlay that an earlier page opened and that is not in this list. */
    keepOnly: call<{ ids: string[] }, { ok: true }>(),
    openExternal: call<{ url: string }, Result<{ url: string }>>(),
    sendInput: message<{ id: string; events: WebOverlayInputEvent[] }>('web-overlay:input'),
    listLibrary: call<undefined, { ok: true; items: WebLibraryItem[] }>('web-library:list'),
    rememberPage: call<Partial<WebLibraryItem>, { ok: boolean }>('web-library:remember'),
    forgetPage: call<{ url: string }, { ok: boolean }>('web-library:forget'),
    /** The page has painted, possibly after a failure. */
    onPainted: event<{ id: string }>(),
    onError: event<{ id: string; message: string }>(),
  },
};
