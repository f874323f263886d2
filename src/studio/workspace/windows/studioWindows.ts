import type {
  OpenedStudioWindow,
  StudioWindowRegistry,
  StudioWindowRequest,
  WindowPlacement,
} from '../../../../bridge/app/studioWindows';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createArea, createStore, type Notices, type Store, type StudioState } from '../../runtime';
import { type DetachableSurface, projectorSurfaceFor } from '../layout/surfaces';

/** The title and size of a tool's window. */
export type WindowShape = Pick<StudioWindowRequest, 'title' | 'size' | 'minimumSize'>;
type More = Pick<StudioWindowRequest, 'instanceKey' | 'isFurther'>;

type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['windows'];
  /** Undefined if this Studio does not have the tool. */
  shapeOf: (surface: DetachableSurface) => WindowShape | undefined;
  notices: Pick<Notices, 'showNoticeModal'>;
};

export const isVeroMonitor = ({ surface, instanceKey }: StudioWindowRegistry['windows'][number]) =>
  surface === 'program' && instanceKey === 'default';

/** The Studio windows besides the main one, as the host reports them. */
export const createStudioWindows = ({ store, host, shapeOf, notices }: Given) => {
  const registry = createStore<StudioWindowRegistry>({ windows: [], displays: [] });
  const presses = createStore(0);
  let stopFollowing: (() => void) | undefined;
  let isStarted = false;
  const focused = new Set<string>();

  const follow = (next: StudioWindowRegistry) => registry.update(() => next);

  /** Opens a window, or brings it to the front if it is open. */
  const request = async (
    surface: DetachableSurface,
    placement: WindowPlacement = {},
    more: More = {},
  ): Promise<OpenedStudioWindow> => {
    const shape = shapeOf(surface);
    if (!host?.open || !shape) return { ok: false, message: '' };
    const { title, size, minimumSize } = shape;
    const answer = await host
      .open({ surface, title, size, minimumSize, placement, ...more })
      .catch((error: Error) => ({ ok: false, message: error.message }) as const);
    if (!answer.ok) return answer;
    // Added at once, before the host reports it.
    const others = registry.getState().windows.filter(({ windowId }) => windowId !== answer.window.windowId);
    follow({ ...registry.getState(), windows: [...others, answer.window] });
    return answer;
  };

  /** Returns true if the window is open. Otherwise the operator sees the reason. */
  const open = async (...asked: Parameters<typeof request>): Promise<boolean> => {
    const answer = await request(...asked);
    if (!answer.ok)
      notices.showNoticeModal({
        title: 'Window could not be opened',
        text: answer.message || 'Studio could not create the requested window.',
      });
    return answer.ok;
  };

  /**
   * Call this once the main window is ready. Windows that survived a crash of its page then show the production again.
   */
  const start = async () => {
    if (!host?.resume || stopFollowing) return;
    stopFollowing = host.onRegistryChanged?.(follow) ?? (() => {});
    const answer = await host.resume();
    if (!answer.ok) return;
    isStarted = true;
    follow(answer);
  };

  return {
    registry,
    presses,
    request,
    open,
    refresh: async () => {
      const answer = await host?.list?.();
      if (answer?.ok) follow(answer);
    },
    start,
    /** Another Studio window reports whether it has the focus. */
    noteFocus: (windowId: string, hasFocus: boolean) => {
      if (hasFocus) focused.add(windowId);
      else focused.delete(windowId);
    },
    hasFocus: () => focused.size > 0,
    /** A Studio window reports a click or a key. */
    notePress: () => presses.update((count) => count + 1),
    /** Whether earlier windows have been found. */
    isStarted: () => isStarted,
    actions: {
      openStudioWindow: (surface: DetachableSurface, placement?: WindowPlacement) => open(surface, placement),
      /** Opens one window for each picture and display. Without a display, it opens a new one each time. */
      openProjector: (bus: 'preview' | 'program', displayId?: string) => {
        const surface = projectorSurfaceFor(bus, store.getState().studioScreenMode);
        return displayId === undefined
          ? open(surface, { mode: 'windowed' }, { instanceKey: 'projector-window', isFurther: true })
          : open(surface, { displayId, mode: 'fullscreen' }, { instanceKey: `projector-${displayId}` });
      },
      setProgramMonitorOpen: async (isOpen: boolean) => {
        const monitor = registry.getState().windows.find(isVeroMonitor);
        if (isOpen) await open('program');
        else if (monitor) await host?.close?.(monitor.windowId);
      },
    },
    dispose: () => {
      // They must not keep showing the production of somebody who has signed out.
      if (stopFollowing) host?.closeAll?.();
      stopFollowing?.();
    },
  };
};
export type StudioWindows = ReturnType<typeof createStudioWindows>;
export const useStudioWindows = createArea<StudioWindows>('studioWindows');
