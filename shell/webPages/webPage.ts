import type { DevtoolsEvent } from '../chromium/devtools';
import type { HiddenBrowser, Tab } from './hiddenBrowser';
import { createInput } from './input';
import { type PausedDocument, refusalOf } from './loading';
import type { PageFailure, PageSize } from './messages';
import { createScreencast, type View } from './screencast';

const AGAIN_AFTER_MS = 5000;
/** The browser would wait for minutes, and longer on a connection that nobody holds any more. */
const ANSWERS_WITHIN_MS = 20_000;
/** A page that has loaded and painted nothing is meant to be empty, as one that waits for an alert. */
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
 * One page of the web. Whoever looks sees no loading: the last picture stays until the next page has painted. When that
 * cannot be loaded, the page before it runs on, and when there is none, it is tried again and again.
 */
export const createWebPage = ({ browser, address, size, deliver, painted, failed }: Given) => {
  let tab: Tab | undefined;
  let screencast: ReturnType<typeof createScreencast> | undefined;
  let view: View | undefined;
  let isClosed = false;
  /** A navigation that the host wants is under way. What the page tries by itself may fail in silence. */
  let isAwaited = false;
  let hasPage = false;
  /** How far the page has come since it began. */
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
    // An aborted navigation leaves the page that is there untouched, where a failed one would show an error.
    tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (isAwaited && asked.responseErrorReason !== 'Aborted') fail({ kind: 'unloaded', reason: refusal });
  };

  const showPage = () => {
    clearTimeout(timer);
    screencast?.release();
    painted();
  };

  /** Words or pictures are there, or all that there is: a plain surface may be meant, or be only the ground for more. */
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
        // Another page has begun, and is still blank.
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
        // Nobody sees the box, and the page stands still until it is answered.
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
      // Otherwise a page that is clicked shows no cursor in its fields.
      opened.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
      opened.send('Fetch.enable', { patterns: moments.map((moment) => ({ ...moment, resourceType: 'Document' })) }),
    ]);
  };

  const load = async () => {
    // It is on its way already. A second tab would run beside the first one, with the same sound.
    if (isAwaited) return;
    clearTimeout(timer);
    awaitPage();
    try {
      if (!tab) await openTab();
      const { errorText } = (await tab?.send<{ errorText?: string }>('Page.navigate', { url: address })) ?? {};
      if (errorText && isAwaited) fail({ kind: 'unloaded', reason: 'it is no page' });
    } catch {
      // The page was closed meanwhile, or the browser has ended, which its owner hears.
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
