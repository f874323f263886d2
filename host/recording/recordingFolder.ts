import { open as createFile, mkdir, readdir, rm, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { codeOf, reasonOf } from '../files/failures';

/** Half a minute at the highest quality. With less space, a recording would end before it is useful. */
const LEAST_ROOM_BYTES = 64 * 1024 * 1024;
/** A sleeping disk needs several seconds to start. */
const AWAKE_WITHIN_MS = 10_000;
/** The operator is waiting for this answer. */
const ANSWERS_WITHIN_MS = 3000;

/** Questions that are still open. A disconnected network drive never answers, and each question blocks a thread. */
const asked = new Map<string, Promise<unknown>>();

const inTime = async <Answer>(question: string, ask: () => Promise<Answer>, withinMs: number): Promise<Answer> => {
  const open = asked.get(question) as Promise<Answer> | undefined;
  const answer = open ?? ask().finally(() => asked.delete(question));
  if (!open) asked.set(question, answer);
  const late = sleep(withinMs, undefined, { ref: false }).then(() => {
    throw new FolderAway('The recording folder is not responding. Check its disk, or choose another folder.');
  });
  return Promise.race([answer, late]);
};

const NOT_THERE = ['EACCES', 'EPERM', 'ENOENT', 'ENOTDIR'];

/**
 * Studio makes its own folder, and one that the operator has just chosen. Later, a missing one may be on a disk that is
 * away, and must not be made in its place.
 */
export type RecordingFolder = { path: string; mayBeMade: boolean };

/** The folder is missing, or its disk does not answer. */
export class FolderAway extends Error {}

const open = async ({ path, mayBeMade }: RecordingFolder): Promise<void> => {
  try {
    if (mayBeMade) await mkdir(path, { recursive: true });
    else await readdir(path);
  } catch (error) {
    if (!NOT_THERE.includes(codeOf(error))) throw error;
    throw new FolderAway(`${path} is not available. Plug in its disk, or choose another folder.`);
  }
};

const spaceIn = async (folder: RecordingFolder) => {
  await open(folder);
  const { bsize, blocks, bavail } = await statfs(folder.path);
  // The system reserves the free blocks beyond the available ones. A recording cannot use them.
  return { totalBytes: bsize * blocks, freeBytes: bsize * bavail };
};

export const measureFolder = (folder: RecordingFolder) =>
  inTime(`room in ${folder.path}`, () => spaceIn(folder), ANSWERS_WITHIN_MS);

/** Throws when there is not enough space to begin a recording. */
export const needRoom = async (folder: RecordingFolder): Promise<void> => {
  const { totalBytes, freeBytes } = await inTime(`room in ${folder.path}`, () => spaceIn(folder), AWAKE_WITHIN_MS);
  if (totalBytes > 0 && freeBytes < LEAST_ROOM_BYTES)
    throw new Error(`${reasonOf({ code: 'ENOSPC' }, '')} Free some space, or choose another folder for recordings.`);
};

/** Creates an empty file and deletes it. Throws with a message for the operator when that fails. */
export const tryFolder = (folder: RecordingFolder): Promise<void> =>
  inTime(
    `file in ${folder.path}`,
    async () => {
      await open(folder);
      const file = join(folder.path, `.varnelo-${process.pid}.tmp`);
      try {
        await (await createFile(file, 'w')).close();
        await rm(file);
      } catch (error) {
        throw new Error(`${reasonOf(error, 'No file can be written there.')} Choose another folder for recordings.`);
      }
    },
    ANSWERS_WITHIN_MS,
  );
