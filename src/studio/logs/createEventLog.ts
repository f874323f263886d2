import type { LogLine } from '../../ui';

type Given = {
  /** The host's session log of this launch. */
  appendToSession?: (lines: string[]) => void;
  /** The list that the event log panel shows. */
  show: (lines: readonly LogLine[]) => void;
  isLive: () => boolean;
  now?: () => Date;
};

const LINES_AT_ONCE = 40;
const QUIET_MS = 100;
const LIVE_MS = 900;

/** The one writer of what happens in the Studio. Lines go out in batches: a live Studio logs often. */
export const createEventLog = ({ appendToSession, show, isLive, now = () => new Date() }: Given) => {
  let pending: LogLine[] = [];
  let count = 0;
  let day = now().toDateString();
  let isClosing = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    const lines = pending;
    pending = [];
    if (lines.length === 0) return;
    try {
      appendToSession?.(lines.map(({ text }) => text));
    } catch {
      // The panel still shows them.
    }
    show(lines);
  };

  const write = (text: string) => {
    count += 1;
    pending.push({ number: count, text });
  };

  return {
    addLog: (message: string) => {
      const at = now();
      // A show that goes on after midnight would otherwise run backwards.
      if (at.toDateString() !== day) write(`[log] ${at.toLocaleDateString()}`);
      day = at.toDateString();
      write(`${at.toLocaleTimeString()} ${message}`);
      if (isClosing || pending.length >= LINES_AT_ONCE) flush();
      else timer ??= setTimeout(flush, isLive() ? LIVE_MS : QUIET_MS);
    },
    /** Also before the end: the last lines are those that explain it. */
    flush,
    /** The window may be gone at any moment: from now on no line waits for others. */
    prepareToClose: () => {
      isClosing = true;
      flush();
    },
  };
};
export type EventLog = ReturnType<typeof createEventLog>;
