import { call, event, message, type Result } from '../declaration';

export type WebOverlayRequest = {
  id: string;
  url: string;
  width: number;
  height: number;
  refreshSeconds: number;
  interactive: boolean;
};
/** `pictures`: where a worker of the page collects them, again after every reload. No picture passes the bridge. */
export type OpenedWebOverlay = Result<{
  id: string;
  url: string;
  width: number;
  height: number;
  pictures: string;
  /** The page ran already, and was left alone. */
  reused?: true;
  /** What is wrong with a page that runs already. */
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

/** A page that was used before, as it was set up then. */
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
    /** Closes every overlay that a page before this one has opened, and that this one does not know. */
    keepOnly: call<{ ids: string[] }, { ok: true }>(),
    openExternal: call<{ url: string }, Result<{ url: string }>>(),
    sendInput: message<{ id: string; events: WebOverlayInputEvent[] }>('web-overlay:input'),
    listLibrary: call<undefined, { ok: true; items: WebLibraryItem[] }>('web-library:list'),
    rememberPage: call<Partial<WebLibraryItem>, { ok: boolean }>('web-library:remember'),
    forgetPage: call<{ url: string }, { ok: boolean }>('web-library:forget'),
    /** Its page has painted, also after a failure. */
    onPainted: event<{ id: string }>(),
    onError: event<{ id: string; message: string }>(),
  },
};
