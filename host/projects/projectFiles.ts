import { lstat, mkdir, readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ProjectTrouble } from '../../bridge/media/projects';
import { fileFailure } from '../files/failures';
import { withOrdinaryFile } from '../files/ordinaryFiles';
import { isUnfinished, unfinishedFor, writeFileInBackground } from '../files/writing';

export const PROJECT_FILE = 'project.json';
export const PRESETS_DIR = 'presets';
const CORRUPT_DIR = 'corrupt';

const LARGEST_JSON_BYTES = 16 * 1024 * 1024;
const LEFT_AFTER_MS = 60 * 60 * 1000;

/** Explains to the operator why a request was refused. */
export class ProjectRefusal extends Error {
  constructor(
    message: string,
    readonly trouble: ProjectTrouble & { code?: string } = {},
  ) {
    super(message);
  }
}

const hasCode = (error: unknown, code: string) => (error as NodeJS.ErrnoException).code === code;
export const isMissing = (error: unknown): boolean => hasCode(error, 'ENOENT') || hasCode(error, 'ENOTDIR');

/** Opens a folder inside a project. No folder in the path may be a link, because that could lead anywhere. */
export const enterFolder = async (dir: string, pieces: readonly string[], isCreating = false): Promise<string> => {
  let path = dir;
  for (const piece of pieces) {
    path = join(path, piece);
    if (isCreating)
      await mkdir(path).catch((error) => {
        if (!hasCode(error, 'EEXIST')) throw error;
      });
    if (!(await lstat(path)).isDirectory()) throw new ProjectRefusal(`"${piece}" leads outside its project.`);
  }
  return path;
};

/** The path of a file inside a project. */
export const placeInside = async (dir: string, path: string, isCreating = false): Promise<string> => {
  const pieces = path.split('/');
  return join(await enterFolder(dir, pieces.slice(0, -1), isCreating), pieces.at(-1) ?? '');
};

/** Removes the temporary file first. If it were a link, the content would be written elsewhere. */
export const writeInside: typeof writeFileInBackground = async (path, content) => {
  await rm(unfinishedFor(path), { force: true });
  await writeFileInBackground(path, content);
};

/** Removes files that a crash left incomplete. A recent one may belong to another computer that shares the folder. */
export const removeLeftovers = async (dir: string, pieces: readonly string[]): Promise<void> => {
  const folder = await enterFolder(dir, pieces);
  for (const name of (await readdir(folder)).filter(isUnfinished)) {
    const file = join(folder, name);
    if (Date.now() - (await lstat(file)).mtimeMs > LEFT_AFTER_MS) await rm(file);
  }
};

const readText = (path: string): Promise<string> =>
  withOrdinaryFile(path, LARGEST_JSON_BYTES, (file) => file.readFile('utf8'));

/**
 * Stores one copy for each content, because every listing reads the damaged file again. Returns its path, or an empty
 * text after a failure.
 */
const keepCopy = async (dir: string, name: string, text: string): Promise<string> => {
  try {
    const folder = await enterFolder(dir, [CORRUPT_DIR], true);
    for (const kept of await readdir(folder)) {
      const path = join(folder, kept);
      if (kept.startsWith(`${name}.`) && (await readText(path).catch(() => undefined)) === text) return path;
    }
    const copy = join(folder, `${name}.${Date.now()}.bak`);
    await writeInside(copy, text);
    return copy;
  } catch {
    return '';
  }
};

/** A damaged file is never changed or deleted. It is copied aside, and the refusal says where. */
export const readJson = async (dir: string, path: string): Promise<unknown> => {
  let text: string;
  try {
    text = await readText(await placeInside(dir, path));
  } catch (error) {
    throw new ProjectRefusal(fileFailure(error, 'The file cannot be read.'), { missing: isMissing(error) });
  }
  try {
    return JSON.parse(text);
  } catch (error) {
    const quarantinedTo = await keepCopy(dir, basename(path), text);
    throw new ProjectRefusal((error as Error).message, { corrupt: true, quarantinedTo });
  }
};

export const writeJson = async (dir: string, path: string, value: unknown): Promise<void> => {
  const text = JSON.stringify(value, null, 2);
  // A larger file could never be read again.
  if (Buffer.byteLength(text) > LARGEST_JSON_BYTES)
    throw new ProjectRefusal('This workspace is too large for a project file.');
  await writeInside(await placeInside(dir, path, true), text);
};
