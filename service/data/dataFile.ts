import { mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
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

/**
 * One JSON file of the service. A command may change it while the service runs, so it is read again when it has
 * changed, and an update reads, changes and replaces it without a pause.
 */
export const createDataFile = <Content>(file: string, initial: Content): DataFile<Content> => {
  let content = initial;
  let stamp = '';

  const read = (): Content => {
    const newest = stampOf(file);
    if (newest === stamp) return content;
    try {
      content = newest ? complete(JSON.parse(readFileSync(file, 'utf8')), initial) : initial;
    } catch {
      // The next update would replace what somebody may still want to repair.
      const aside = `${file}.unreadable-${Date.now()}`;
      renameSync(file, aside);
      console.error(`${file} could not be read. It was kept as ${aside}.`);
      content = initial;
    }
    stamp = stampOf(file);
    return content;
  };

  return {
    read,
    update: (change) => {
      content = change(read());
      const temporary = `${file}.${process.pid}.tmp`;
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
      writeFileSync(temporary, JSON.stringify(content, undefined, 2), { mode: 0o600 });
      renameSync(temporary, file);
      stamp = stampOf(file);
    },
  };
};
