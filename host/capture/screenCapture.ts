/*
 * Joins the parts of screen capture and answers the page's requests for them on the bridge.
 * Preparing a source and requesting display media share one grant store, which is how a choice
 * made in one request reaches the next. Moves of the window and changes of the displays lead to
 * news for the page about which shared screens show the Studio. The capture requests are handled
 * for the Studio's own page, and other senders get a fixed refusal. The caller receives the
 * functions that end captures.
 */
import type { Page } from '../../shell/index';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import { createCaptureGrantStore } from './captureGrants';
import { createDesktopSources } from './desktopSources';
import { createDisplayMediaHandler } from './displayMedia';
import type { CaptureLog } from './lookups';
import { createMirroredScreens } from './mirroredScreens';

const CATEGORY = 'screen-share';
const NOT_THE_STUDIO = { ok: false, reason: 'only the Studio window may capture' } as const;

type Given = Pick<Shared, 'bridge' | 'desktop' | 'displays' | 'origin'> & {
  mainWindow: Pick<MainWindow, 'current' | 'isPage' | 'push' | 'onBoundsChanged'>;
  log: Pick<HostLog, 'info' | 'warn'>;
};

/** The host's part of sharing screens and windows. */
export const registerScreenCapture = ({ bridge, desktop, displays, mainWindow, origin, ...given }: Given) => {
  const log: CaptureLog = {
    info: (line) => given.log.info(CATEGORY, line),
    warn: (line) => given.log.warn(CATEGORY, line),
  };
  const grants = createCaptureGrantStore();
  const sources = createDesktopSources({ desktop, grants, log });
  const displayMedia = createDisplayMediaHandler({ desktop, grants, origin, log });
  const mirrored = createMirroredScreens({
    // Looked up at each use, since the window can be replaced or absent. Without one, the bounds
    // are `undefined`.
    studioBounds: () => mainWindow.current()?.bounds(),
    displays: displays.list,
    sourceDisplayIds: sources.screenSourceDisplayIds,
    send: (screens) => mainWindow.push(bridge.eventChannel('app', 'onMirroredScreens'), screens),
    log,
  });
  // Both events lead to the same function, as either can change which display the Studio is on.
  mainWindow.onBoundsChanged(mirrored.publish);
  displays.onChanged(mirrored.publish);

  // Wraps a handler so that it runs for the Studio page alone. Another sender gets the refusal,
  // which has the form that the channel's callers expect: an empty list for listings, `ok: false`
  // for captures, nothing for messages.
  const forStudio =
    <Request, Answer, Refusal>(handle: (request: Request) => Answer, refusal: Refusal) =>
    (request: Request, sender: Page) =>
      mainWindow.isPage(sender) ? handle(request) : refusal;

  /** The page has given up on a capture. Nothing of that attempt may block the next one. */
  const reset = ({ reason }: { reason: string }) => {
    // All three are read before anything is cleared. Read later, they would make the log and the
    // answer say that nothing had been going on.
    const looking = displayMedia.lookup.inFlight();
    const listing = sources.enumeration.inFlight();
    const grant = grants.describe();
    log.warn(
      `[capture-reset] reason="${reason}" displayMediaInFlight=${looking} desktopSourcesInFlight=${listing} ` +
        `clearedGrant=${grant ? `${grant.requestId}/${grant.sourceId}` : 'none'}`,
    );
    // Forgets the choice and frees both guards, so the next attempt is not refused as busy. A
    // lookup that is still hanging may end later, without freeing the guard of its successor.
    grants.clear();
    displayMedia.lookup.reset();
    sources.enumeration.reset();
    // A choice that was never used counts as in flight too, even if no lookup is running.
    return { ok: true, wasInFlight: looking || listing || grant !== undefined } as const;
  };

  bridge.answer('desktop', 'getSources', forStudio(sources.getSources, []));
  bridge.answer('desktop', 'refreshSources', forStudio(sources.refreshSources, []));
  bridge.receive('desktop', 'releaseSources', forStudio(sources.releaseSources, undefined));
  bridge.answer('desktop', 'listSourceNames', forStudio(sources.listSourceNames, []));
  bridge.answer('desktop', 'prepareCaptureSource', forStudio(sources.prepare, NOT_THE_STUDIO));
  bridge.answer('desktop', 'requestDisplayMedia', forStudio(displayMedia.request, NOT_THE_STUDIO));
  bridge.receive(
    'desktop',
    'releaseCapture',
    forStudio(({ address }) => desktop.releaseCapture(address), undefined),
  );
  bridge.answer('desktop', 'getBootstrapSnapshot', forStudio(sources.takeStill, NOT_THE_STUDIO));
  bridge.answer('desktop', 'resetCaptureContext', forStudio(reset, NOT_THE_STUDIO));
  // Not wrapped in `forStudio`, because the answer is the same for every sender. The check inside
  // decides just whether the list of shares is taken over.
  bridge.answer('app', 'setExcludedFromCapture', ({ sourceIds }, sender) => {
    if (mainWindow.isPage(sender)) {
      mirrored.setShared(sourceIds);
      // After the answer, which would otherwise override it. Without this, mirroring would stop only when the window
      // moves.
      setImmediate(mirrored.publish);
    }
    // X11 cannot exclude a window from the picture of its display.
    return { ok: false, excluded: false, mirrored: [] };
  });
  bridge.answer('devices', 'list', () => ({
    ok: true as const,
    source: 'renderer',
    note: 'Cameras, microphones and speakers are enumerated by the page.',
    cameras: [],
    microphones: [],
    speakers: [],
  }));

  // Both functions are handed over without being called. The caller decides when captures end.
  return { releases: { captureGrant: grants.clear, nativeCapture: desktop.endCaptures } };
};
