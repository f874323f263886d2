import {
  chownSync,
  closeSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';

export type DataFile<Content> = {
  read: () => Content;
  update: (change: (content: Content) => Content) => void;
};

const stampOf = (file: string): string => {
  const stats = statSync(file, { throwIfNoEntry: false });
  return stats ? `${stats.ino} ${stats.size} ${stats.mtimeMs}` : '';
};

const kindOf = (value: unknown): string => (Array.isArray(value) ? 'array' : value === null ? 'null' : typeof value);

/** Somebody may have edited the file: what is missing in it is as it was at the beginning. */
const complete = <Content>(found: unknown, initial: Content): Content => {
  const content = { ...initial, ...(found as Content) };
  const isOfKind = (name: string) => kindOf(content[name as keyof Content]) === kindOf(initial[name as keyof Content]);
  if (kindOf(found) !== 'object' || !Object.keys(initial as object).every(isOfKind))
    throw new Error('This is something else.');
  return content;
};

/** A change takes milliseconds. Whoever holds a file for this long was killed in the middle of one. */
const LEFT_BEHIND_AFTER_MS = 2000;
const pause = new Int32Array(new SharedArrayBuffer(4));

const take = (lock: string): boolean => {
  try {
    closeSync(openSync(lock, 'wx'));
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
};

/** Of two processes that change a file at once, the second would undo what the first has written. */
const whileOthersWait = (file: string, change: () => void): void => {
  const lock = `${file}.lock`;
  let holder = { stamp: '', since: performance.now() };
  while (!take(lock)) {
    const stamp = stampOf(lock);
    if (stamp !== holder.stamp) holder = { stamp, since: performance.now() };
    else if (performance.now() - holder.since > LEFT_BEHIND_AFTER_MS) rmSync(lock, { force: true });
    Atomics.wait(pause, 0, 0, 2);
  }
  try {
    change();
  } finally {
    rmSync(lock, { force: true });
  }
};

/** A command that root runs must not take the file away from the service's own user. */
const giveToOwnerOfFolder = (file: string): void => {
  const { uid, gid } = statSync(dirname(file));
  if (process.getuid?.() === 0 && uid !== 0) chownSync(file, uid, gid);
};

/**
 * One JSON file of the service. A command may change it while the service runs, so it is read again when it has
 * changed, and one process after the other reads, changes and replaces it.
 */
export const createDataFile = <Content>(
  file: string,
  initial: Content,
  /** Waits for the disk at each change, so that not even a power cut costs it. For what changes seldom. */
  { flush = false } = {},
): DataFile<Content> => {
  let content = initial;
  /** Of what was read last; none before the first time. */
  let stamp: string | undefined;
  /** The file holds all that `content` does. */
  let isStored = false;
  let failedStamp = '';

  /** Nothing when the system does not give it away now: it may be as good as ever. */
  const readText = (newest: string): string | undefined => {
    try {
      return readFileSync(file, 'utf8');
    } catch (error) {
      if (stamp === undefined) throw error;
      if (newest !== failedStamp) console.error(`The service goes on with what it knew of ${file}:`, error);
      failedStamp = newest;
      return undefined;
    }
  };

  const read = (): Content => {
    const newest = stampOf(file);
    if (newest === stamp) return content;
    const text = newest ? readText(newest) : '{}';
    if (text === undefined) return content;
    try {
      const found: unknown = JSON.parse(text);
      content = complete(found, initial);
      isStored = Object.keys(initial as object).every((name) => name in (found as object)) && newest !== '';
    } catch {
      // The next update would replace what somebody may still want to repair.
      const aside = `${file}.unreadable-${Date.now()}`;
      renameSync(file, aside);
      console.error(`${file} could not be read. It was kept as ${aside}.`);
      content = initial;
      isStored = false;
    }
    // Of before the reading: another process may have changed it meanwhile.
    stamp = newest;
    return content;
  };

  return {
    read,
    update: (change) => {
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
      whileOthersWait(file, () => {
        const before = read();
        const changed = change(before);
        if (changed === before && isStored) return;
        const temporary = `${file}.${process.pid}.tmp`;
        writeFileSync(temporary, JSON.stringify(changed, undefined, 2), { mode: 0o600, flush });
        giveToOwnerOfFolder(temporary);
        renameSync(temporary, file);
        // Only now: a change that could not be written was refused, and must not come into force with the next one.
        content = changed;
        isStored = true;
        stamp = stampOf(file);
      });
    },
  };
};
