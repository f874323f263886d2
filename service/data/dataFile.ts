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

/** Somebody may have edited the file, so missing fields get their initial values. */
const complete = <Content>(found: unknown, initial: Content): Content => {
  const content = { ...initial, ...(found as Content) };
  const isOfKind = (name: string) => kindOf(content[name as keyof Content]) === kindOf(initial[name as keyof Content]);
  if (kindOf(found) !== 'object' || !Object.keys(initial as object).every(isOfKind))
    throw new Error('This is something else.');
  return content;
};

/** A change takes milliseconds. A lock this old was left by a process that was killed. */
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

/** Without the lock, one of two processes would overwrite the change of the other. */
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

/** If root runs a command, the file must still belong to the service's own user. */
const giveToOwnerOfFolder = (file: string): void => {
  const { uid, gid } = statSync(dirname(file));
  if (process.getuid?.() === 0 && uid !== 0) chownSync(file, uid, gid);
};

/**
 * One JSON file of the service. A command may change it while the service runs, so it is read again when it has
 * changed, and processes take turns to read, change and replace it.
 */
export const createDataFile = <Content>(
  file: string,
  initial: Content,
  /** Flushes each change to the disk, so that it survives a power cut. For files that change seldom. */
  { flush = false } = {},
): DataFile<Content> => {
  let content = initial;
  /** Identifies the version that was read last; `undefined` before the first time. */
  let stamp: string | undefined;
  /** Says whether the file holds everything in `content`. */
  let isStored = false;
  let failedStamp = '';

  /** `undefined` if the system cannot read the file right now. Its content may still be good. */
  const readText = (newest: string): string | undefined => {
    try {
      return readFileSync(file, 'utf8');
    } catch (error) {
      if (stamp === undefined) throw error;
      if (newest !== failedStamp)
        console.error(`${file} cannot be read right now. The service keeps using its last content:`, error);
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
      // Keep the file for repair: the next update would replace it.
      const aside = `${file}.unreadable-${Date.now()}`;
      renameSync(file, aside);
      console.error(`${file} could not be read. It was kept as ${aside}.`);
      content = initial;
      isStored = false;
    }
    // The stamp from before the reading: another process may have changed the file since.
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
        // Only now: a change that could not be written was refused, and must not take effect with the next one.
        content = changed;
        isStored = true;
        stamp = stampOf(file);
      });
    },
  };
};
