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
  /** The script that builds the page's object, run before any code of the page. */
  script: string;
  configuration: () => unknown;
  call: (channel: string, payload: unknown, sender: Page) => unknown;
  receive: (channel: string, payload: unknown, sender: Page) => void;
};

export type LoadFailure = { code: number; description: string; address: string };

export type Page = {
  /** Fails when the main document could not be loaded. */
  load: (address: string) => Promise<void>;
  reload: () => Promise<void>;
  /** Dropped when no document with a bridge is there to hear it; one that has just lost its connection hears it later. */
  push: (channel: string, payload?: unknown) => void;
  /** Until the page has heard all that was pushed, and what it has sent is here. One that hangs is not waited for. */
  catchUp: () => Promise<void>;
  /** Asks whether the page still runs, and says how often it has been asked since it last said anything. */
  askForLife: () => number;
  /** Ends the page's process, also when it hangs. */
  crash: () => void;
  isLoading: () => boolean;
  isGone: () => boolean;
  /** It has lost its connection to the host, and has not found it again in time. */
  isDeaf: () => boolean;
  /** The document is complete and hears what is pushed. */
  onLoaded: Listen;
  onLoadFailed: Listen<[failure: LoadFailure]>;
  /** The page shows another document, a reload included. */
  onNavigated: Listen;
  onGone: Listen<[gone: { reason: string; exitCode: number }]>;
  onWindowRequested: Listen<[address: string]>;
};

export const ABORTED = -3;
/** Why a page is gone whose browser has ended, and with it every window. */
export const BROWSER_ENDED = 'browser ended';
/** The browser names its network errors; callers that know the numbers get them for those that matter here. */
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
  /** Whether a navigation that the page itself starts may go on. */
  mayNavigate: (address: string) => boolean;
  backgroundColor: string;
  asksBeforeClosing: boolean;
  /** Opens the window in the browser when it is not there, as after the browser has died, and attaches the page. */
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
  /** How many pixels of the display one of the page takes: 2 where the desktop is scaled to 200 %. */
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
  /** Set while a navigation that the host wants is under way: its question about leaving is answered with yes. */
  let hostNavigates = false;
  let address = '';
  /** What a window shows before anything has been loaded into it: none of the page's own documents. */
  let placeholder = '';
  /** What a reload shows again in a browser that has just been started anew. */
  let wanted: { address: string; inThisBrowser: boolean } | undefined;
  /** The address that the shown error page stands for. */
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
    // The browser of an earlier attempt may have ended after this point.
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
        // A page may object to its closing only after a gesture; this evaluation counts as one.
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
    // The browser's error page aborts a navigation that begins while it is still loading.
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
    // In a world of its own, where nobody has replaced `open`: the page itself must not open windows.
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
    askForLife: socket.askForLife,
    crash: () => tell('Page.crash'),
    isLoading: () => loading,
    isGone: () => !alive,
    isDeaf: socket.isDeaf,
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
