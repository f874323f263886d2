/*
 * Renders the page of one secondary window on top of the runtime, selection state and dispatcher
 * that another page shares with it. `StudioWindow` looks up the row for the surface and provides
 * the shared objects, and `Content` then attaches the shortcuts, focus reports and display
 * handling before it picks what to show inside `WindowFrame`. Without a row or a shared Studio
 * none of those hooks run, and `LostWindow` stands in.
 */
import './windows.css';
import { type ReactNode, useEffect, useState } from 'react';
import { Wordmark } from '../../../look/Wordmark';
import {
  AskedElsewhereProvider,
  Button,
  classes,
  EmptyState,
  NoticeStack,
  PanelErrorBoundary,
  SurfaceBarProvider,
} from '../../../ui';
import {
  isBroadcasting,
  isOnAir,
  keepDisplaysOn,
  StudioRuntimeProvider,
  useStudio,
  useStudioStore,
} from '../../runtime';
import { WorkspaceUiProvider } from '../../selection';
import { LastPresenterScreen, usePageKeys } from '../../teleprompter';
import { ShowNotices } from '../frame/ShowNotices';
import { type WindowPlace, type WindowRow, windowOf } from '../frame/surfaceTable';
import { externalHotkeyFromEvent } from '../hotkeys/resolveHotkey';
import { HOTKEY_RUN } from '../hotkeys/studioHotkeys';
import { followTakeKey } from '../hotkeys/takeKey';
import { PanelSurface } from './PanelSurface';
import { usePanelWindows } from './panelWindows';
import type { SharedStudio } from './sharedStudio';
import { useStudioWindows } from './studioWindows';
import { WindowKeys } from './WindowKeys';
import { useThisWindow, WindowIdProvider } from './windowContext';

/**
 * Action ids whose result appears in the main window, so that window is brought forward after they
 * are dispatched.
 */
const LEADS_TO_STUDIO = ['open-settings', 'toggle-vero'];

/** Sends the operator's shortcuts to the main window. Those that edit the canvas only work there. */
const useShortcuts = (dispatch: SharedStudio['dispatch']) =>
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    // Shares the abort signal with the key listener below, so both end together.
    const mayRun = followTakeKey(window, signal);
    const press = (event: KeyboardEvent) => {
      const actionId = externalHotkeyFromEvent(event);
      // A key without an action, or one that `mayRun` turns down, goes on untouched to the focused
      // element. The event is consumed only after both checks.
      if (!actionId || !mayRun(event, actionId)) return;
      event.preventDefault();
      event.stopPropagation();
      dispatch(HOTKEY_RUN, { actionId });
      if (LEADS_TO_STUDIO.includes(actionId)) window.varnelo?.windows?.focusOwner?.();
    };
    // Capturing on the document handles a shortcut before elements inside the page see it, and
    // `stopPropagation` then keeps it from reaching them.
    document.addEventListener('keydown', press, { capture: true, signal });
    return () => listening.abort();
  }, [dispatch]);

/** Reports the focus, since working in this window counts as using the Studio. */
const useFocusReport = () => {
  const { noteFocus } = useStudioWindows();
  // The descriptor can be absent at first. Once it supplies an id, the effect below runs again: it
  // reports the old id as unfocused and starts reporting under the new one.
  const windowId = useThisWindow().descriptor?.windowId ?? '';
  useEffect(() => {
    const report = () => noteFocus(windowId, document.hasFocus());
    // Reports once at the start, because the events only tell of later changes and the window may
    // already have the focus.
    report();
    window.addEventListener('focus', report);
    window.addEventListener('blur', report);
    return () => {
      window.removeEventListener('focus', report);
      window.removeEventListener('blur', report);
      // Without this last report, a window that closes while focused would still be noted as
      // focused.
      noteFocus(windowId, false);
    };
  }, [noteFocus, windowId]);
};

const ReturnToStudio = () => {
  const { returnToStudio } = usePanelWindows();
  const { descriptor } = useThisWindow();
  // Does nothing until the descriptor is known, since the window id is what `returnToStudio` uses
  // to find the panel and close the window.
  return <Button onClick={() => descriptor && returnToStudio(descriptor.windowId)}>Return to Studio</Button>;
};

type FrameProps = { place: WindowPlace; children: ReactNode };

/** The bar above the content. It is hidden while a monitor is in full screen. */
const WindowFrame = ({ place: { title, bar, menu }, children }: FrameProps) => {
  // Kept in state instead of a ref object: storing the element renders the frame again, so
  // `SurfaceBarProvider` passes on the real element after the first render gave it null.
  const [controls, setControls] = useState<HTMLElement | null>(null);
  const { descriptor, isFullScreen } = useThisWindow();
  const isPresenter = bar === 'presenter';
  // A program monitor in full screen loses its bar and its warning, so only the picture remains. A
  // presenter window keeps both in full screen, because its buttons to close or resize sit in the
  // bar.
  const isBare = isFullScreen && menu.kind === 'monitor' && !isPresenter;
  // A bare window also drops the live styling, even during a broadcast.
  const isLive = useStudio(isOnAir) && !isBare;
  // Others may look at these windows.
  const isPublic = isPresenter || isFullScreen || menu.kind === 'monitor';
  // `hidden` keeps the header mounted in full screen, so the element held in `controls` stays the
  // same. Notices appear only in windows that are not public, which leaves out monitors, presenter
  // windows and everything in full screen.
  return (
    <div className={classes('window', isLive && 'app--live')}>
      <header className="window__bar" hidden={isBare}>
        {!isPresenter && <Wordmark />}
        <h1 className="window__title cut">{isPresenter ? menu.title : title}</h1>
        <div ref={setControls} className="surface__controls" />
        {isPresenter ? (
          <>
            <WindowKeys />
            <Button kind="quiet" onClick={() => window.close()}>
              Close
            </Button>
          </>
        ) : (
          <ReturnToStudio />
        )}
      </header>
      {descriptor?.warning && !isBare && (
        <p className="window__warning" role="status">
          {descriptor.warning}
        </p>
      )}
      <main className="surface__content">
        <SurfaceBarProvider value={controls}>
          <PanelErrorBoundary label={title}>{children}</PanelErrorBoundary>
        </SurfaceBarProvider>
      </main>
      {!isPublic && (
        <NoticeStack>
          <ShowNotices isAlone />
        </NoticeStack>
      )}
    </div>
  );
};

/**
 * Must be rendered inside the providers of `StudioWindow`, because its hooks read the store, the
 * window id and the windows service from context.
 */
const Content = ({ row, dispatch }: { row: WindowRow } & Pick<SharedStudio, 'dispatch'>) => {
  useShortcuts(dispatch);
  usePageKeys();
  useFocusReport();
  const store = useStudioStore();
  const windows = useStudioWindows();
  // The arrow function hands the result of `keepDisplaysOn` to React as the effect's cleanup, so
  // it must stay an expression that returns it.
  useEffect(() => keepDisplaysOn(store, windows, window), [store, windows]);
  const isSending = useStudio(isBroadcasting);
  // A panel row gives a page only while broadcasting and only if it defines `onAir`; otherwise
  // `Page` is falsy and `PanelSurface` shows the usual panel. Rows without a panel use their own
  // `content`.
  const Page = 'panel' in row ? isSending && row.onAir : row.content;
  return (
    <WindowFrame place={row.window}>
      {Page && <Page />}
      {!Page && 'panel' in row && <PanelSurface id={row.panel} />}
    </WindowFrame>
  );
};

/** A window that has no Studio, because its page has died or is being loaded again. */
const LostWindow = ({ place }: { place: WindowPlace | undefined }) => {
  // The presenter keeps reading from the last screen while the Studio is away.
  if (place?.bar === 'presenter')
    return (
      <div className="window">
        <header className="window__bar">
          <h1 className="window__title cut">{place.menu.title}</h1>
        </header>
        <main className="surface__content">
          <LastPresenterScreen />
        </main>
      </div>
    );
  // Other monitors stay black, since others may look at them.
  if (place?.menu.kind === 'monitor') return null;
  // Also reached when the surface matches no row, because `place` is undefined then.
  return (
    <main className="window">
      <EmptyState title="Waiting for Studio" text="Studio is disconnected." />
    </main>
  );
};

type StudioWindowProps = { id: string; surface: string | null; studio: SharedStudio | undefined };

/**
 * The page of a Studio window besides the main one. It shows one tool, with the production of the page that opened it.
 */
export const StudioWindow = ({ id, surface, studio }: StudioWindowProps) => {
  const row = windowOf(surface);
  // An unknown surface and an absent Studio end the same way, but in the second case the row still
  // tells `LostWindow` what kind of window this was.
  if (!row || !studio) return <LostWindow place={row?.window} />;
  return (
    <StudioRuntimeProvider runtime={studio.runtime}>
      <WorkspaceUiProvider value={studio.ui}>
        <WindowIdProvider value={id}>
          <AskedElsewhereProvider value={studio.ui.ask}>
            <Content row={row} dispatch={studio.dispatch} />
          </AskedElsewhereProvider>
        </WindowIdProvider>
      </WorkspaceUiProvider>
    </StudioRuntimeProvider>
  );
};
