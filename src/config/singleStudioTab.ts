export const STUDIO_TAB_CHANNEL = 'varnelo-studio-one-tab';
/** How long a tab waits for an objection before it takes the Studio. */
export const CLAIM_WAIT_MS = 400;

export type StudioTabState = {
  role: 'checking' | 'active' | 'elsewhere';
  /** Another tab has the Studio and is on air. */
  otherVero: boolean;
};

type Message =
  | { type: 'claim'; from: string }
  | { type: 'vero-here'; from: string; to: string }
  | { type: 'vero'; from: string; vero: boolean }
  | { type: 'closed'; from: string };
type Sent<Kind = Message> = Kind extends Message ? Omit<Kind, 'from'> : never;

export type TabChannel = Pick<BroadcastChannel, 'postMessage' | 'close'> & {
  onmessage: ((event: MessageEvent) => void) | null;
};

/** The tab on air holds this lock. The browser also releases it if the tab crashes. */
const ON_AIR_LOCK = 'varnelo-studio-on-air';

type Given = {
  locks?: Pick<LockManager, 'request'>;
  /** Without a channel, every tab runs the Studio. */
  channel?: TabChannel;
  tabId: string;
  setTimer?: (run: () => void, delayMs: number) => unknown;
  clearTimer?: (timer: never) => void;
};

const readMessage = (data: unknown, ownId: string): Message | undefined => {
  const message = typeof data === 'object' && data !== null ? (data as Message) : undefined;
  return message?.from === ownId ? undefined : message;
};

/** Lets one tab of a browser run the Studio: the newest one, unless the present one is on air. */
export const createSingleStudioTab = ({
  channel,
  locks,
  tabId,
  setTimer = (run, delayMs) => setTimeout(run, delayMs),
  clearTimer = (timer) => clearTimeout(timer),
}: Given) => {
  const listeners = new Set<(state: StudioTabState) => void>();
  let state: StudioTabState = { role: channel ? 'checking' : 'active', otherVero: false };
  let isVero = false;
  let letGoOfAir = () => {};
  let pendingClaim: unknown;

  const publish = (next: StudioTabState) => {
    if (next.role === state.role && next.otherVero === state.otherVero) return;
    state = next;
    for (const listener of [...listeners]) listener(state);
  };
  const post = (message: Sent) => {
    try {
      channel?.postMessage({ ...message, from: tabId });
    } catch {
      // The channel is already closed.
    }
  };
  const cancelClaim = () => {
    if (pendingClaim !== undefined) clearTimer(pendingClaim as never);
    pendingClaim = undefined;
  };
  const setOtherVero = (otherVero: boolean) => {
    publish({ role: 'elsewhere', otherVero });
    const onFree = () => {
      if (state.role === 'elsewhere') setOtherVero(false);
    };
    if (otherVero) locks?.request(ON_AIR_LOCK, onFree).catch(() => {});
  };
  const yieldStudio = (otherVero: boolean) => {
    cancelClaim();
    setOtherVero(otherVero);
  };
  const claim = () => {
    if (!channel) return publish({ role: 'active', otherVero: false });
    cancelClaim();
    publish({ role: 'checking', otherVero: false });
    post({ type: 'claim' });
    pendingClaim = setTimer(() => {
      pendingClaim = undefined;
      if (state.role === 'checking') publish({ role: 'active', otherVero: false });
    }, CLAIM_WAIT_MS);
  };

  const hear = (message: Message) => {
    const isElsewhere = state.role === 'elsewhere';
    if (message.type === 'claim' && state.role === 'active' && isVero) post({ type: 'vero-here', to: message.from });
    else if (message.type === 'claim' && !isElsewhere) yieldStudio(false);
    else if (message.type === 'vero-here' && message.to === tabId) yieldStudio(true);
    else if (message.type === 'vero' && isElsewhere) setOtherVero(message.vero === true);
    else if (message.type === 'closed' && isElsewhere) setOtherVero(false);
  };
  if (channel)
    channel.onmessage = ({ data }) => {
      const message = readMessage(data, tabId);
      if (message) hear(message);
    };

  return {
    state: () => state,
    start: claim,
    reportVero: (live: boolean) => {
      if (live === isVero) return;
      isVero = live;
      letGoOfAir();
      const isOver = new Promise<void>((resolve) => {
        letGoOfAir = resolve;
      });
      if (live) locks?.request(ON_AIR_LOCK, () => isOver).catch(() => {});
      if (state.role === 'active') post({ type: 'vero', vero: live });
    },
    close: () => {
      cancelClaim();
      if (state.role === 'active') post({ type: 'closed' });
      try {
        channel?.close();
      } catch {
        // It was closed already.
      }
    },
    subscribe: (listener: (state: StudioTabState) => void) => {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
};
export type SingleStudioTab = ReturnType<typeof createSingleStudioTab>;

let guard: SingleStudioTab | undefined;

/** The guard of this page. The desktop has only one main window and needs none. */
export const singleStudioTab = (isWeb: boolean): SingleStudioTab | undefined => {
  if (!isWeb) return undefined;
  if (!guard) {
    const channel = typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel(STUDIO_TAB_CHANNEL);
    const created = createSingleStudioTab({ channel, tabId: crypto.randomUUID(), locks: navigator.locks });
    guard = created;
    created.start();
    window.addEventListener('pagehide', created.close);
  }
  return guard;
};

/** The Studio calls this whenever it goes on air or off air. */
export const reportStudioTabVero = (live: boolean): void => guard?.reportVero(live);
