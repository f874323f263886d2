import { closeSync, existsSync, openSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import { uniqueFilePath } from '../files/writing';
import { discard } from './fileNames';

export const isFilm = (path: string): boolean => /\.(mp4|webm)$/i.test(path);

/** Accepts plain base64, and a data URL. */
export const bytesOfBase64 = (text: string | undefined): Buffer =>
  Buffer.from(String(text ?? '').replace(/^data:[^,]*,/, ''), 'base64');

/** Returns the path if the file exists and is inside one of these folders. */
export const fileInside = (folders: string[], named: string | undefined): string | undefined => {
  const path = resolve(String(named ?? ''));
  return folders.some((folder) => path.startsWith(resolve(folder) + sep)) && existsSync(path) ? path : undefined;
};

/** Writes a file under the first free name, which is reserved first. After a failure, no incomplete file is left. */
export const writeNewFile = async (folder: string, fileName: string, bytes: Uint8Array): Promise<string> => {
  const path = uniqueFilePath(folder, fileName);
  closeSync(openSync(path, 'wx'));
  try {
    await writeFile(path, bytes, { flush: true });
  } catch (error) {
    await discard(path);
    throw error;
  }
  return path;
};
