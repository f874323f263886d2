import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OpenedWindow } from '../chromium/browser';
import type { Devtools } from '../chromium/devtools';
import { createDeferred } from '../deferred';
import { createSignal, type Listen } from '../signal';
import type { PageConfiguration } from './messages';
import type { PageServer } from './pageServer';
import { createPageSocket } from './pageSocket';

export type PageBridge = {
  /** The script that builds the page's bridge object. It runs before any code of the page. */
  script: string;
  configuration: () => unknown;
  call: (channel: string, payload: unknown, sender: Page) => unknown;
  receive: (channel: string, payload: unknown, sender: Page) => void;
};

export type LoadFailure = { code: number; description: string; address: string };

export type Page = {
  /** Rejects when the main document could not be loaded. */
  load: (address: string) => Promise<void>;
  reload: () => Promise<void>;
  /**
   * Dropped when no document with a bridge is listening. A page that has just lost its connection receives it later.
   */
  push: (channel: string, payload?: unknown) => void;
  /**
   * Resolves when the page has received everything that was pushed, and its own messages have arrived. Does not wait
   * long for a page that hangs.
   */
  catchUp: () => Promise<void>;
  /** Asks whether the page is still running. Returns how often it has been asked since its last message. */
  ping: () => number;
  /** Ends the page's process, even if it hangs. */
  crash: () => void;
  isLoading: () => boolean;
  isGone: () => boolean;
  /** True when the page lost its connection to the host and did not reconnect in time. */
  isCutOff: () => boolean;
  /** The document is complete and listens for events. */
  onLoaded: Listen;
  onLoadFailed: Listen<[failure: LoadFailure]>;
  /** The page shows another document, or the same one after a reload. */
  onNavigated: Listen;
  onGone: Listen<[gone: { reason: string; exitCode: number }]>;
  onWindowRequested: Listen<[address: string]>;
};

export const ABORTED = -3;
/** The reason for `onGone` when the browser has ended, and with it every window. */
export const BROWSER_ENDED = 'browser ended';
/** The numbers of those network errors that callers know by number. The browser gives only their names. */
const ERROR_CODES: Record<string, number> = {
  ERR_ABORTED: ABORTED,
  ERR_TIMED_OUT: -7,
  ERR_BLOCKED_BY_CLIENT: -20,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_EMPTY_RESPONSE: -324,
};
const ERROR_FAILED = -2;

type Given = {
  server: PageServer;
  origin: string;
  bridge?: PageBridge;
  /** Decides about navigations that the page itself starts. */
  mayNavigate: (address: string) => boolean;
  backgroundColor: string;
  asksBeforeClosing: boolean;
  /** Attaches the page. If the window is missing, for example after the browser has died, it is opened first. */
  needBrowser: () => Promise<unknown>;
};
type Session = { devtools: Devtools; id: string; targetId: string };

const pageScript = (() => {
  let text: string | undefined;
  return () => {
    text ??= readFileSync(join(import.meta.dirname, 'page.js'), 'utf8');
    return text;
  };
})();

const colorOf = (hex: string) => ({
  r: Number.parseInt(hex.slice(1, 3), 16),
  g: Number.parseInt(hex.slice(3, 5), 16),
  b: Number.parseInt(hex.slice(5, 7), 16),
  a: 1,
});

export type ControlledPage = Page & {
  /** Takes over the document of a window that has just been opened. */
  attach: (opened: Pick<OpenedWindow, 'devtools' | 'targetId' | 'address'>) => Promise<void>;
  /** Opens a window that runs in the same process as this page, and can reach it. */
  openWindow: (address: string, size: { width: number; height: number }) => Promise<void>;
  /** How many display pixels one page pixel takes: 2 when the desktop is scaled to 200 %. */
  readScale: () => Promise<number>;
  /** The window or the whole browser is gone. */
  lose: (reason: string) => void;
  dispose: () => void;
  /** The browser asks whether the window may close. */
  onCloseAsked: Listen<[answer: (close: boolean) => void]>;
};

export const createPage = ({
  server,
  origin,
  bridge,
  mayNavigate,
  backgroundColor,
  asksBeforeClosing,
  needBrowser,
}: Given): ControlledPage => {
  const loaded = createSignal();
  const loadFailed = createSignal<[LoadFailure]>();
  const navigated = createSignal();
  const gone = createSignal<[{ reason: string; exitCode: number }]>();
  const windowRequested = createSignal<[string]>();
  const closeAsked = createSignal<[(close: boolean) => void]>();

  let attached = createDeferred<Session>();
  let stopListening = () => {};
  let documentComplete = false;
  let loading = true;
  let alive = false;
  /** True during a navigation that the host started. The question about leaving the page is then answered with yes. */
  let hostNavigates = false;
  let address = '';
  /** The address that a window shows before anything has been loaded. It is none of the page's own documents. */
  let placeholder = '';
  /** The address that a reload opens, also in a browser that has just been restarted. */
  let wanted: { address: string; inThisBrowser: boolean } | undefined;
  /** The address that could not be loaded, while the browser shows its error page for it. */
  let unreachable: string | undefined;

  const completeLoading = () => {
    if (
      !loading ||
      !documentComplete ||
      address === placeholder ||
      (bridge && address.startsWith(origin) && !socket.isConnected())
    )
      return;
    loading = false;
    loaded.emit();
  };

  const socket = createPageSocket({
    server,
    onConnected: completeLoading,
    call: ({ channel, payload }) => bridge?.call(channel, payload, page),
    receive: (message) => {
      if (message.kind === 'new-window') windowRequested.emit(String(message.address));
      else bridge?.receive(message.channel, message.payload, page);
    },
  });

  const script = () => {
    const configuration: PageConfiguration = {
      origin,
      socketAddress: `${origin.replace('http', 'ws')}${socket.path}`,
      asksBeforeClosing,
      bridge: bridge?.configuration(),
    };
    const install = bridge ? 'bridgeScript.install' : 'undefined';
    return `(() => {${pageScript()}\n${bridge?.script ?? ''}\nshellPage.start(${JSON.stringify(configuration)}, ${install});})();`;
  };

  const send = async <Answer>(method: string, params: object = {}): Promise<Answer> => {
    const { devtools, id } = await attached.promise;
    return devtools.send<Answer>(method, params, id);
  };
  const tell = (method: string, params: object = {}) => {
    send(method, params).catch(() => {});
  };

  const lose = (reason: string, exitCode = 0) => {
    if (!alive) return;
    alive = false;
    socket.drop();
    gone.emit({ reason, exitCode });
  };

  const answerDialog = (type: string) => {
    const answer = (accept: boolean) => tell('Page.handleJavaScriptDialog', { accept });
    if (type !== 'beforeunload') {
      answer(false);
      return;
    }
    if (hostNavigates) {
      answer(true);
      return;
    }
    closeAsked.emit(answer);
  };

  const fail = (description: string, failedAddress: string) => {
    const name = description.replace(/^net::/, '');
    loadFailed.emit({ code: ERROR_CODES[name] ?? ERROR_FAILED, description: name, address: failedAddress });
  };

  const decideNavigation = (params: Record<string, unknown>) => {
    const { requestId, request } = params as { requestId: string; request: { url: string } };
    if (hostNavigates || mayNavigate(request.url)) tell('Fetch.continueRequest', { requestId });
    else tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  };

  const showsDocument = (params: Record<string, unknown>) => {
    const { frame } = params as { frame: { parentId?: string; url: string; unreachableUrl?: string } };
    if (frame.parentId) return;
    address = frame.url;
    documentComplete = false;
    loading = true;
    alive = true;
    unreachable = frame.unreachableUrl;
    if (unreachable && !hostNavigates) fail('ERR_FAILED', unreachable);
    navigated.emit();
  };

  const detach = () => {
    stopListening();
    attached = createDeferred();
  };

  const attach: ControlledPage['attach'] = async ({ devtools, targetId, address: firstAddress }) => {
    // An earlier attempt may have got this far before its browser ended.
    detach();
    alive = false;
    loading = true;
    unreachable = undefined;
    address = firstAddress;
    placeholder = firstAddress;
    const { sessionId: id } = await devtools.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    stopListening = devtools.onEvent(({ method, params, sessionId }) => {
      if (method === 'Target.targetCrashed' && params.targetId === targetId) {
        lose(String(params.status), Number(params.errorCode));
        return;
      }
      if (sessionId !== id) return;
      if (method === 'Page.javascriptDialogOpening') answerDialog(String(params.type));
      if (method === 'Fetch.requestPaused') decideNavigation(params);
      if (method === 'Page.frameNavigated') showsDocument(params);
      if (method === 'Page.loadEventFired') {
        documentComplete = true;
        // A page can object to being closed only after a user gesture. This evaluation counts as one.
        tell('Runtime.evaluate', { expression: '0', userGesture: true });
        completeLoading();
      }
    });
    await Promise.all([
      devtools.send('Page.enable', {}, id),
      devtools.send('Page.addScriptToEvaluateOnNewDocument', { source: script() }, id),
      devtools.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }, id),
      devtools.send('Emulation.setDefaultBackgroundColorOverride', { color: colorOf(backgroundColor) }, id),
    ]);
    alive = true;
    attached.resolve({ devtools, id, targetId });
  };

  const navigate = async (start: () => Promise<void>) => {
    await needBrowser();
    // The browser's error page aborts a navigation that begins while the error page is still loading.
    if (unreachable && alive && loading) await Promise.race([new Promise<void>(loaded.once), new Promise(gone.once)]);
    hostNavigates = true;
    try {
      await start();
    } finally {
      hostNavigates = false;
    }
  };

  const load = (target: string) =>
    navigate(async () => {
      wanted = { address: target, inThisBrowser: true };
      const { errorText } = await send<{ errorText?: string }>('Page.navigate', { url: target });
      if (!errorText) return;
      fail(errorText, target);
      throw new Error(errorText);
    });

  const openWindow: ControlledPage['openWindow'] = async (opened, { width, height }) => {
    const { targetId: frameId } = await attached.promise;
    // Runs in an isolated world, where `open` has not been replaced. The page itself must not open windows.
    const { executionContextId } = await send<{ executionContextId: number }>('Page.createIsolatedWorld', {
      frameId,
      worldName: 'shell',
    });
    const features = `popup,width=${width},height=${height}`;
    const { result } = await send<{ result: { value?: unknown } }>('Runtime.evaluate', {
      contextId: executionContextId,
      expression: `open(${JSON.stringify(opened)}, '', '${features}') !== null`,
      userGesture: true,
    });
    if (result.value !== true) throw new Error('The browser opened no window.');
  };

  const page: ControlledPage = {
    load,
    reload: () => {
      if (wanted && !wanted.inThisBrowser) return load(wanted.address);
      return navigate(async () => {
        const next = createDeferred();
        const stop = navigated.once(next.resolve);
        try {
          await send('Page.reload');
          await next.promise;
        } finally {
          stop();
        }
        if (!unreachable) return;
        fail('ERR_FAILED', unreachable);
        throw new Error(`${unreachable} could not be loaded.`);
      });
    },
    push: (channel, payload) => socket.post({ kind: 'event', channel, payload }),
    catchUp: socket.catchUp,
    ping: socket.ping,
    crash: () => tell('Page.crash'),
    isLoading: () => loading,
    isGone: () => !alive,
    isCutOff: socket.isCutOff,
    onLoaded: loaded.listen,
    onLoadFailed: loadFailed.listen,
    onNavigated: navigated.listen,
    onGone: gone.listen,
    onWindowRequested: windowRequested.listen,
    onCloseAsked: closeAsked.listen,
    attach,
    openWindow,
    readScale: async () => {
      const expression = 'devicePixelRatio';
      const { result } = await send<{ result: { value?: unknown } }>('Runtime.evaluate', { expression });
      return Number(result.value) || 1;
    },
    lose: (reason) => {
      detach();
      if (wanted) wanted.inThisBrowser = false;
      lose(reason);
    },
    dispose: () => {
      stopListening();
      socket.close();
      alive = false;
    },
  };
  return page;
};
