import { createHash } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';

/** By folder: the newest look at one of its files. */
const looks = new Map<string, Promise<unknown>>();

/**
 * Nothing when there is no regular file: a folder cannot be read, and a pipe would hold up whoever opens it.
 *
 * The files of a folder are looked at one after the other. A network drive that has stopped answering keeps one of the
 * few threads of Node.js for each look, and when all are kept, no file is written and no server found any more.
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
 * Opens a file from a folder that a stranger may have made. There a link leads to other files of this computer, a pipe
 * never ends, and a huge file fills the memory.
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

/** From its beginning, in small parts: the host goes on between them. */
export const contentOf = (file: FileHandle): AsyncIterable<Buffer> =>
  file.createReadStream({ start: 0, autoClose: false });

export const digestOf = async (file: FileHandle): Promise<string> => {
  const hash = createHash('sha256');
  for await (const part of contentOf(file)) hash.update(part);
  return hash.digest('hex');
};
