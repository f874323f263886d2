type Given = {
  /** The host's session log of this launch. */
  appendToSession?: (lines: string[]) => void;
  /** The list that the event log panel shows. */
  show: (newestFirst: string[]) => void;
  isLive: () => boolean;
  now?: () => Date;
};

const LINES_AT_ONCE = 40;
const QUIET_MS = 100;
const LIVE_MS = 900;

/** The one writer of what happens in the Studio. Lines go out in batches: a live Studio logs often. */
export const createEventLog = ({ appendToSession, show, isLive, now = () => new Date() }: Given) => {
  let pending: string[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    const lines = pending;
    pending = [];
    if (lines.length === 0) return;
    try {
      appendToSession?.(lines);
    } catch {
      // The panel still shows them.
    }
    show([...lines].reverse());
  };

  return {
    addLog: (message: string) => {
      pending.push(`${now().toLocaleTimeString()} ${message}`);
      if (pending.length >= LINES_AT_ONCE) flush();
      else timer ??= setTimeout(flush, isLive() ? LIVE_MS : QUIET_MS);
    },
    flush,
    pendingLines: () => [...pending],
    /** A new broadcast starts with an empty log. */
    discard: () => {
      clearTimeout(timer);
      timer = undefined;
      pending = [];
    },
    dispose: () => {
      clearTimeout(timer);
      pending = [];
    },
  };
};
export type EventLog = ReturnType<typeof createEventLog>;
