import type { Failure, Result } from '../../bridge/declaration';
import type { OpenedWebOverlay, WebOverlayInputEvent, WebOverlayRequest } from '../../bridge/media/webOverlay';
import { normalizeWebOverlayUrl, pageSizeOf, refreshSecondsOf } from '../../bridge/media/webOverlayRules';
import { isRecord } from '../../bridge/reading';
import type { createWebPages, PageFailure, PageSize, WebPages } from '../../shell/index';

type Overlay = PageSize & {
  url: string;
  pictures: Promise<string>;
  isInteractive: boolean;
  error?: string;
  refreshTimer?: NodeJS.Timeout;
};

type Given = {
  origin: string;
  openPages: typeof createWebPages;
  onPainted: (id: string) => void;
  onError: (id: string, message: string) => void;
};

const refuse = (message: string): Failure => ({ ok: false, message });
const NOT_OPEN = refuse('That overlay is not open.');

/**
 * The address of an alert page gives access to the account behind it. So messages contain only its host name: they are
 * written to the event log, and the operator may read them aloud.
 */
const tellFailure = ({ kind, reason }: PageFailure, url = ''): string =>
  kind === 'crashed'
    ? `the overlay page stopped responding (${reason || 'unknown'})`
    : `${URL.canParse(url) ? new URL(url).host : 'the overlay page'} could not be loaded (${reason})`;

/**
 * Keeps the overlays of the production running until they are closed. A page can have a state that must not be lost,
 * such as a countdown or a half-filled form. So it keeps running while scenes change, and while the Studio's own page
 * reloads.
 */
export const createWebOverlayHost = ({ origin, openPages, onPainted, onError }: Given) => {
  const overlays = new Map<string, Overlay>();
  const forget = (id: string) => {
    clearInterval(overlays.get(id)?.refreshTimer);
    return overlays.delete(id);
  };
  const noteError = (id: string, error: string | undefined) => {
    const overlay = overlays.get(id);
    if (overlay) overlay.error = error;
  };
  const pages: WebPages = openPages({
    origin,
    painted: (id) => {
      noteError(id, undefined);
      onPainted(id);
    },
    failed: (id, failure) => {
      const message = tellFailure(failure, overlays.get(id)?.url);
      noteError(id, message);
      onError(id, message);
    },
    // The Studio's page notices that the pictures are missing, and opens the overlays again.
    lost: () => [...overlays.keys()].forEach(forget),
  });

  const close = (id: string) => {
    const closed = forget(id);
    if (closed) pages.close(id);
    return { ok: true as const, closed };
  };

  const setRefresh = (id: string, wanted: unknown): Result<{ seconds: number }> => {
    const overlay = overlays.get(id);
    if (!overlay) return NOT_OPEN;
    const seconds = refreshSecondsOf(wanted);
    clearInterval(overlay.refreshTimer);
    if (seconds > 0) overlay.refreshTimer = setInterval(pages.reload, seconds * 1000, id).unref();
    return { ok: true, seconds };
  };

  const setInteractive = (id: string, interactive: unknown): Result<{ interactive: boolean }> => {
    const overlay = overlays.get(id);
    if (!overlay) return NOT_OPEN;
    overlay.isInteractive = interactive === true;
    if (!overlay.isInteractive) pages.letGo(id);
    return { ok: true, interactive: overlay.isInteractive };
  };

  return {
    /** If the overlay is already running, only its settings change. With another address, a new page is opened. */
    open: async ({ id, ...request }: WebOverlayRequest): Promise<OpenedWebOverlay> => {
      if (!id) return refuse('A Web Overlay needs an id.');
      const address = normalizeWebOverlayUrl(request.url);
      if (!address.ok) return address;
      const { url } = address;
      const running = overlays.get(id);
      const isReused = running?.url === url;
      if (!isReused) {
        close(id);
        const size = pageSizeOf(request);
        overlays.set(id, { ...size, url, pictures: pages.open(id, url, size), isInteractive: false });
      }
      setRefresh(id, request.refreshSeconds);
      setInteractive(id, request.interactive);
      const overlay = overlays.get(id) as Overlay;
      try {
        const { width, height } = overlay;
        const pictures = await overlay.pictures;
        const { error } = overlay;
        const state = { ...(isReused && { reused: true as const }), ...(error && { error }) };
        return { ok: true, id, url, width, height, pictures, ...state };
      } catch {
        if (overlays.get(id) === overlay) forget(id);
        return refuse('the overlay window could not be created');
      }
    },
    reload: (id: string): Result => {
      if (!overlays.has(id)) return NOT_OPEN;
      pages.reload(id);
      return { ok: true };
    },
    setRefresh,
    setInteractive,
    /** A keystroke consists of three events. They are sent together, so that they arrive in order. */
    sendInput: (id: string, given: unknown): Result<{ delivered: number }> => {
      const overlay = overlays.get(id);
      if (!overlay) return NOT_OPEN;
      if (!overlay.isInteractive) return refuse('That overlay is not in interaction mode.');
      const events = [given].flat().filter((event) => isRecord(event) && typeof event.type === 'string');
      if (events.length === 0) return refuse('No input event was supplied.');
      pages.input(id, events as WebOverlayInputEvent[]);
      return { ok: true, delivered: events.length };
    },
    close,
    keepOnly: (ids: readonly string[]) => {
      for (const id of overlays.keys()) if (!ids.includes(id)) close(id);
      return { ok: true as const };
    },
    /** Closes all overlays immediately when the program ends. */
    closeAll: () => {
      [...overlays.keys()].forEach(forget);
      pages.end();
    },
  };
};
