import type { DevtoolsEvent } from '../chromium/devtools';
import type { HiddenBrowser, Tab } from './hiddenBrowser';
import { createInput } from './input';
import { type PausedDocument, refusalOf } from './loading';
import type { PageFailure, PageSize } from './messages';
import { createScreencast, type View } from './screencast';

const AGAIN_AFTER_MS = 5000;
/** The browser itself would wait for minutes, and even longer on a dead connection. */
const ANSWERS_WITHIN_MS = 20_000;
/** A page that has loaded but painted nothing is meant to be empty, for example while it waits for an alert. */
const EMPTY_AFTER_MS = 2000;

type ShownFrame = { parentId?: string; url: string; unreachableUrl?: string };

type Given = {
  browser: Pick<HiddenBrowser, 'openTab'>;
  address: string;
  size: PageSize;
  deliver: (png: Buffer, isExact: boolean) => Promise<void>;
  painted: () => void;
  failed: (failure: PageFailure) => void;
};

/**
 * One web page. Loading is never visible: the last picture stays until the next page has painted. If the next page
 * cannot be loaded, the previous one keeps running. Without a previous page, loading is retried.
 */
export const createWebPage = ({ browser, address, size, deliver, painted, failed }: Given) => {
  let tab: Tab | undefined;
  let screencast: ReturnType<typeof createScreencast> | undefined;
  let view: View | undefined;
  let isClosed = false;
  /** True during a navigation that the host started. Navigations by the page itself may fail silently. */
  let isAwaited = false;
  let hasPage = false;
  /** The stages of loading that the current page has reached. */
  const stages = new Set<string>();
  let timer: NodeJS.Timeout | undefined;
  let patience: NodeJS.Timeout | undefined;

  const tell = (method: string, params?: object) => {
    tab?.send(method, params).catch(() => {});
  };

  const input = createInput(tell);

  const awaitPage = () => {
    isAwaited = true;
    clearTimeout(patience);
    patience = setTimeout(() => {
      fail({ kind: 'unloaded', reason: 'the server does not answer' });
      tell('Page.stopLoading');
    }, ANSWERS_WITHIN_MS);
  };
  const endAwaiting = () => {
    isAwaited = false;
    clearTimeout(patience);
  };

  const fail = (failure: PageFailure) => {
    endAwaiting();
    failed(failure);
    if (hasPage) return;
    clearTimeout(timer);
    timer = setTimeout(load, AGAIN_AFTER_MS);
  };

  const decide = (asked: PausedDocument) => {
    const { requestId, frameId } = asked;
    const refusal = frameId === tab?.id ? refusalOf(asked, hasPage) : undefined;
    if (!refusal) return tell('Fetch.continueRequest', { requestId });
    // Aborting the navigation keeps the current page. Failing it would show an error page.
    tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (isAwaited && asked.responseErrorReason !== 'Aborted') fail({ kind: 'unloaded', reason: refusal });
  };

  const showPage = () => {
    clearTimeout(timer);
    screencast?.release();
    painted();
  };

  /**
   * Shows the page once it has text or images, or has finished loading. A plain background may be all there is, or only
   * the beginning.
   */
  const noteStage = (stage: string) => {
    if (!hasPage) return;
    stages.add(stage);
    if (stages.has('firstContentfulPaint') || (stages.has('firstPaint') && stages.has('load'))) {
      stages.clear();
      showPage();
    } else if (stage === 'load') {
      clearTimeout(timer);
      timer = setTimeout(showPage, EMPTY_AFTER_MS);
    }
  };

  const onEvent = ({ method, params }: DevtoolsEvent) => {
    switch (method) {
      case 'Fetch.requestPaused':
        return decide(params as PausedDocument);
      case 'Page.frameNavigated': {
        const { parentId, url, unreachableUrl } = params.frame as ShownFrame;
        if (parentId || url === 'about:blank') return;
        // The next page has begun, and is still blank.
        screencast?.hold();
        stages.clear();
        hasPage = !unreachableUrl;
        if (hasPage) endAwaiting();
        else fail({ kind: 'unloaded', reason: 'the browser refuses it' });
        return;
      }
      case 'Page.lifecycleEvent':
        return params.frameId === tab?.id ? noteStage(String(params.name)) : undefined;
      case 'Page.javascriptDialogOpening':
        // Nobody can see the dialog, and it blocks the page until it is answered.
        return tell('Page.handleJavaScriptDialog', { accept: params.type === 'beforeunload' });
      case 'Page.screencastFrame':
        void screencast?.receive(params as { data: string; sessionId: number });
    }
  };

  const closeTab = () => {
    clearTimeout(timer);
    clearTimeout(patience);
    screencast?.hold();
    tab?.close();
    tab = undefined;
  };

  const openTab = async () => {
    const opened = await browser.openTab(size, {
      onEvent,
      onCrashed: (reason) => {
        hasPage = false;
        closeTab();
        fail({ kind: 'crashed', reason });
      },
    });
    if (isClosed) return opened.close();
    tab = opened;
    screencast = createScreencast({ send: opened.send, deliver });
    screencast.look(view);
    const moments = [{ requestStage: 'Request' }, { requestStage: 'Response' }];
    await Promise.all([
      opened.send('Page.enable'),
      opened.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      opened.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: 1, mobile: false }),
      opened.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } }),
      opened.send('Emulation.setScrollbarsHidden', { hidden: true }),
      // Without it, text fields show no cursor after a click.
      opened.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
      opened.send('Fetch.enable', { patterns: moments.map((moment) => ({ ...moment, resourceType: 'Document' })) }),
    ]);
  };

  const load = async () => {
    // The page is already loading. A second tab would play the same sound twice.
    if (isAwaited) return;
    clearTimeout(timer);
    awaitPage();
    try {
      if (!tab) await openTab();
      const { errorText } = (await tab?.send<{ errorText?: string }>('Page.navigate', { url: address })) ?? {};
      if (errorText && isAwaited) fail({ kind: 'unloaded', reason: 'it is not a web page' });
    } catch {
      // The page was closed meanwhile, or the browser has ended. Its owner is told about that separately.
    }
  };
  void load();

  return {
    reload: () => {
      if (!hasPage) return void load();
      awaitPage();
      tell('Page.reload', { ignoreCache: true });
    },
    input: input.enter,
    letGo: input.letGo,
    look: (wanted: View | undefined) => {
      view = wanted;
      screencast?.look(view);
    },
    close: () => {
      isClosed = true;
      closeTab();
    },
  };
};
export type WebPage = ReturnType<typeof createWebPage>;
