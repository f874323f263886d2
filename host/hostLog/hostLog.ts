/*
 * Appends selected events to main.log in one folder, and moves full files along a numbered chain
 * in which main.1.log is the newest. A write passes the filter for category and level, is
 * formatted and redacted, may cause a rotation, and is then appended. Disk access goes through a
 * replaceable set of functions, which block by default, so lines land in the order of the calls.
 */
import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

type Write = (category: string, message: string) => boolean;
export type HostLog = {
  /**
   * True only if the line was appended. False means either that the filter dropped it or that
   * writing failed.
   */
  write: (level: string, category: string, message: string) => boolean;
  info: Write;
  warn: Write;
  error: Write;
  dir: () => string | null;
};

const LARGEST_FILE_BYTES = 5 * 1024 * 1024;
const FILES = 5;

/** These happen many times a second, and are never written, whatever their level. */
export const NOISY_CATEGORIES: ReadonlySet<string> = new Set([
  'frame',
  'frames',
  'encoded-frame',
  'encoded',
  'meter',
  'meters',
  'audio-tick',
  'tick',
  'ticks',
  'sample',
  'samples',
  'render',
  'render-loop',
  'poll',
  'polling',
  'health',
  'heartbeat',
  'stats',
  'perf',
  'ipc',
  'ipc-payload',
  'payload',
  'debug',
]);
/** These matter after a failed broadcast, and are written at every level. All others are written from level "warn". */
export const IMPORTANT_CATEGORIES: ReadonlySet<string> = new Set([
  'app',
  'stream',
  'recording',
  'ffmpeg',
  'wgc',
  'screenshare',
  'screen-share',
  'device',
  'file',
  'crash',
  'worker',
  'encoder',
  'route-guard',
  'oauth',
  'transition',
  'shutdown',
  'environment',
]);

/**
 * Null and undefined become an empty word, which is in neither set. " Stream " matches "stream".
 */
const normal = (word: unknown) =>
  String(word ?? '')
    .trim()
    .toLowerCase();

/**
 * The noisy set is checked first, so "health" is dropped even at level "error". "update" is in
 * neither set: it is dropped at "info" and kept at "warn".
 */
export const shouldPersist = (category: unknown, level: unknown = 'info'): boolean => {
  if (NOISY_CATEGORIES.has(normal(category))) return false;
  return ['warn', 'error'].includes(normal(level)) || IMPORTANT_CATEGORIES.has(normal(category));
};

/**
 * `||` also skips a variable that is set but empty.
 */
export const resolveLogDir = (env: NodeJS.ProcessEnv, fallbackDir: string): string =>
  join(env.LOCALAPPDATA || fallbackDir || '.', 'VarNelo Studio', 'logs');

export const formatLine = (nowMs: number, level: string, category: string, message: string): string =>
  `${new Date(nowMs).toISOString()} [${(level || 'info').toUpperCase()}] [${category || 'app'}] ${message ?? ''}`;

/** A line that fits exactly stays in the current file. An empty file accepts a line of any length. */
export const planRotation = (currentSize: number, incomingBytes: number, maxBytes: number) => ({
  rotate: currentSize > 0 && currentSize + incomingBytes > maxBytes,
});

export type LogFiles = {
  mkdir: (folder: string) => void;
  size: (file: string) => number;
  append: (file: string, text: string) => void;
  rename: (from: string, to: string) => void;
  remove: (file: string) => void;
};
/**
 * `statSync` throws when the file does not exist yet; `write` counts that as size 0.
 */
const diskFiles: LogFiles = {
  mkdir: (folder) => mkdirSync(folder, { recursive: true }),
  size: (file) => statSync(file).size,
  append: (file, text) => appendFileSync(file, text),
  rename: renameSync,
  remove: (file) => rmSync(file, { force: true }),
};

const attempt = <Value>(act: () => Value, otherwise: Value): Value => {
  try {
    return act();
  } catch {
    return otherwise;
  }
};

type Given = {
  dir: string;
  maxBytes?: number;
  maxFiles?: number;
  files?: LogFiles;
  now?: () => number;
  redact?: (line: string) => string;
};

/** The host's own log of important events, with limited size. It never throws, so that logging cannot cause a failure. */
export const createHostLog = ({
  dir,
  maxBytes = LARGEST_FILE_BYTES,
  maxFiles = FILES,
  files = diskFiles,
  now = Date.now,
  redact = (line) => line,
}: Given): HostLog => {
  // The current file counts as one of the files, so at least one must remain.
  const keep = Math.max(1, maxFiles);
  const current = join(dir, 'main.log');
  const older = (number: number) => join(dir, `main.${number}.log`);
  let folderMade = false;

  // The order keeps each target name free. With five files, main.4.log is removed, then 3 becomes
  // 4, 2 becomes 3, 1 becomes 2, and main.log becomes 1. Each step may fail by itself, since early
  // on most of these files do not exist.
  const rotate = () => {
    const step = (act: () => void) => attempt(act, undefined);
    if (keep > 1) step(() => files.remove(older(keep - 1)));
    for (let number = keep - 2; number >= 1; number--) step(() => files.rename(older(number), older(number + 1)));
    if (keep > 1) step(() => files.rename(current, older(1)));
    else step(() => files.remove(current));
    // Files with higher numbers must not remain and exceed the total size.
    for (let number = keep; number < keep + 5; number++) step(() => files.remove(older(number)));
  };

  const write = (level: string, category: string, message: string): boolean => {
    if (!shouldPersist(category, level)) return false;
    return attempt(() => {
      if (!folderMade) files.mkdir(dir);
      // Set only after `mkdir` has succeeded, so that a failed attempt is repeated by the next
      // write.
      folderMade = true;
      // Redaction sees the complete line, category included. If it throws, nothing is written and
      // the result is false.
      const line = `${redact(formatLine(now(), level, category, message))}\n`;
      const size = attempt(() => files.size(current), 0);
      // Sizes on disk are in bytes, and a character outside ASCII takes more than one. At the
      // default limit of 5,242,880, a file of 5,242,800 bytes still takes a line of 80 bytes, but
      // one of 81 starts a new file.
      if (planRotation(size, Buffer.byteLength(line), maxBytes).rotate) rotate();
      files.append(current, line);
      return true;
    }, false);
  };

  return {
    write,
    info: (category, message) => write('info', category, message),
    warn: (category, message) => write('warn', category, message),
    error: (category, message) => write('error', category, message),
    dir: () => dir,
  };
};
