import type { LogLine } from '../../ui';

type Given = {
  /** Appends to the host's log file of this launch. */
  appendToSession?: (lines: string[]) => void;
  /** Adds lines to the event log panel. */
  show: (lines: readonly LogLine[]) => void;
  isLive: () => boolean;
  now?: () => Date;
};

const LINES_AT_ONCE = 40;
const QUIET_MS = 100;
const LIVE_MS = 900;

/** Writes all lines of the event log. They go out in batches, since a live Studio logs often. */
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
      // The panel still gets them.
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
      // Marks a new day, since the lines only have a time.
      if (at.toDateString() !== day) write(`[log] ${at.toLocaleDateString()}`);
      day = at.toDateString();
      write(`${at.toLocaleTimeString()} ${message}`);
      if (isClosing || pending.length >= LINES_AT_ONCE) flush();
      else timer ??= setTimeout(flush, isLive() ? LIVE_MS : QUIET_MS);
    },
    /** Call this before the end, too: the last lines explain it. */
    flush,
    /** The window may close at any moment, so each line is written at once from now on. */
    prepareToClose: () => {
      isClosing = true;
      flush();
    },
  };
};
export type EventLog = ReturnType<typeof createEventLog>;
