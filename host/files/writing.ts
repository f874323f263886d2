import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';

/** A crash in the middle leaves the old file whole. */
export const writeFileAtomically = (file: string, content: string): void => {
  const unfinished = `${file}.${process.pid}.tmp`;
  try {
    writeFileSync(unfinished, content);
    renameSync(unfinished, file);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
};

/** Never overwrites: "clip.mp4", then "clip-1.mp4", "clip-2.mp4" and so on. */
export const uniqueFilePath = (dir: string, fileName: string): string => {
  const extension = extname(fileName);
  const base = fileName.slice(0, fileName.length - extension.length);
  let path = join(dir, fileName);
  for (let number = 1; existsSync(path); number++) path = join(dir, `${base}-${number}${extension}`);
  return path;
};
