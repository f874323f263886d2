import { closeSync, existsSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { open, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';

/**
 * A new name is safe on the disk only after its folder has been flushed. Some network drives do not support this, and
 * flush it themselves.
 */
const flushFolder = (folder: string): void => {
  try {
    const opened = openSync(folder, 'r');
    try {
      fsyncSync(opened);
    } finally {
      closeSync(opened);
    }
  } catch {
    // The file itself has already been flushed.
  }
};

/** Like `flushFolder`, without blocking the host. */
export const flushFolderInBackground = async (folder: string): Promise<void> => {
  const opened = await open(folder).catch(() => undefined);
  await opened?.sync().catch(() => {});
  await opened?.close();
};

/** The temporary name of a file until it is complete. */
export const unfinishedFor = (file: string): string => `${file}.${process.pid}.tmp`;
export const isUnfinished = (name: string): boolean => /\.\d+\.tmp$/.test(name);

/**
 * After a crash or power cut, the file has either its old or its new content. When this returns, the new content is on
 * the disk.
 */
export const writeFileAtomically = (file: string, content: string | Uint8Array, mode?: number): void => {
  const unfinished = unfinishedFor(file);
  try {
    writeFileSync(unfinished, content, { flush: true, mode });
    renameSync(unfinished, file);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  flushFolder(dirname(file));
};

/**
 * Like `writeFileAtomically`, for large files or frequent writes: a busy disk can take seconds to flush, and the host
 * must not wait. Two writes of the same file must not overlap. Content that is too large for one string can be given in
 * pieces. If one of them fails, nothing is left behind.
 */
export const writeFileInBackground = async (
  file: string,
  content: string | Uint8Array | AsyncIterable<string | Uint8Array>,
): Promise<void> => {
  const unfinished = unfinishedFor(file);
  try {
    await writeFile(unfinished, content, { flush: true });
    await rename(unfinished, file);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
  await flushFolderInBackground(dirname(file));
};

/** Returns a free name, so that no file is overwritten: "clip.mp4", then "clip-1.mp4", "clip-2.mp4" and so on. */
export const uniqueFilePath = (dir: string, fileName: string): string => {
  const extension = extname(fileName);
  const base = fileName.slice(0, fileName.length - extension.length);
  let path = join(dir, fileName);
  for (let number = 1; existsSync(path); number++) path = join(dir, `${base}-${number}${extension}`);
  return path;
};
