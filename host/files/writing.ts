import { closeSync, existsSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { open, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';

/** The new name is on the disk only when its folder is. Some network drives cannot do that, and write it by themselves. */
const flushFolder = (folder: string): void => {
  try {
    const opened = openSync(folder, 'r');
    try {
      fsyncSync(opened);
    } finally {
      closeSync(opened);
    }
  } catch {
    // The file itself has been flushed.
  }
};

/** Where a file is written until it is whole. */
export const unfinishedFor = (file: string): string => `${file}.${process.pid}.tmp`;
export const isUnfinished = (name: string): boolean => /\.\d+\.tmp$/.test(name);

/** A crash or a power cut in the middle leaves the old file whole. Afterwards the new one is on the disk. */
export const writeFileAtomically = (file: string, content: string | Uint8Array): void => {
  const unfinished = unfinishedFor(file);
  try {
    writeFileSync(unfinished, content, { flush: true });
    renameSync(unfinished, file);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  flushFolder(dirname(file));
};

/**
 * The same for what is large or is written often: a busy disk takes seconds to flush, and the host must go on meanwhile.
 * Two writes of one file must not overlap. What is too large for one text comes piece by piece; when that fails in the
 * middle, nothing is left.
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
  const folder = await open(dirname(file)).catch(() => undefined);
  await folder?.sync().catch(() => {});
  await folder?.close();
};

/** Never overwrites: "clip.mp4", then "clip-1.mp4", "clip-2.mp4" and so on. */
export const uniqueFilePath = (dir: string, fileName: string): string => {
  const extension = extname(fileName);
  const base = fileName.slice(0, fileName.length - extension.length);
  let path = join(dir, fileName);
  for (let number = 1; existsSync(path); number++) path = join(dir, `${base}-${number}${extension}`);
  return path;
};
