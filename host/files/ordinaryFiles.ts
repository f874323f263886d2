import { createHash } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';

/** The latest check of a file, by folder. */
const looks = new Map<string, Promise<unknown>>();

/**
 * Returns the file's details; `undefined` when it is not a regular file. A folder cannot be read, and a pipe would
 * block the reader. Files in the same folder are checked one after the other. A network drive that has stopped
 * responding blocks one of Node.js's few threads for each check. When all are blocked, no file can be written and no
 * server found.
 */
export const regularFile = async (path: string): Promise<Stats | undefined> => {
  if (!path) return undefined;
  const folder = dirname(path);
  const look = Promise.resolve(looks.get(folder)).then(() => stat(path).catch(() => undefined));
  looks.set(folder, look);
  const stats = await look;
  if (looks.get(folder) === look) looks.delete(folder);
  return stats?.isFile() ? stats : undefined;
};

const { O_RDONLY, O_NOFOLLOW, O_NONBLOCK } = constants;

/**
 * Opens a file from a folder that may come from a stranger. A link there could lead to other files on this computer, a
 * pipe would never end, and a huge file would fill the memory.
 */
export const withOrdinaryFile = async <Answer>(
  path: string,
  largestBytes: number,
  use: (file: FileHandle, bytes: number) => Promise<Answer>,
): Promise<Answer> => {
  const isLink = (error: NodeJS.ErrnoException) => error.code === 'ELOOP';
  const notOrdinary = () => new Error(`"${basename(path)}" is not an ordinary file.`);
  const file = await open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK).catch((error) => {
    throw isLink(error) ? notOrdinary() : error;
  });
  try {
    const stats = await file.stat();
    if (!stats.isFile()) throw notOrdinary();
    if (stats.size > largestBytes) throw new Error(`"${basename(path)}" is too large.`);
    return await use(file, stats.size);
  } finally {
    await file.close();
  }
};

/** Reads the file from the beginning, in small parts, so that the host can do other work in between. */
export const contentOf = (file: FileHandle): AsyncIterable<Buffer> =>
  file.createReadStream({ start: 0, autoClose: false });

export const digestOf = async (file: FileHandle): Promise<string> => {
  const hash = createHash('sha256');
  for await (const part of contentOf(file)) hash.update(part);
  return hash.digest('hex');
};
