import { mkdir, open, rm, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { codeOf, reasonOf } from '../files/failures';

/** Half a minute of the best picture. A recording that begins with less would end before it is worth anything. */
const LEAST_ROOM_BYTES = 64 * 1024 * 1024;
/** A disk that sleeps takes some seconds to start. */
const AWAKE_WITHIN_MS = 10_000;
/** Whoever asks for it is looking at the screen. */
const ANSWERS_WITHIN_MS = 3000;

/** What has not been answered yet. A network drive that is gone never answers, and each question keeps a thread. */
const asked = new Map<string, Promise<unknown>>();

const inTime = async <Answer>(question: string, ask: () => Promise<Answer>, withinMs: number): Promise<Answer> => {
  const open = asked.get(question) as Promise<Answer> | undefined;
  const answer = open ?? ask().finally(() => asked.delete(question));
  if (!open) asked.set(question, answer);
  const late = sleep(withinMs, undefined, { ref: false }).then(() => {
    throw new Error('The recording folder does not answer. Check its disk, or choose another folder.');
  });
  return Promise.race([answer, late]);
};

const NOT_THERE = ['EACCES', 'EPERM', 'ENOENT', 'ENOTDIR'];

const makeFolder = async (folder: string): Promise<void> => {
  await mkdir(folder, { recursive: true }).catch((error) => {
    throw NOT_THERE.includes(codeOf(error))
      ? new Error(`${folder} is not available. Plug in its disk, or choose another folder.`)
      : error;
  });
};

const spaceIn = async (folder: string) => {
  await makeFolder(folder);
  const { bsize, blocks, bavail } = await statfs(folder);
  // The free blocks beyond the available ones belong to the system: a recording gets none of them.
  return { totalBytes: bsize * blocks, freeBytes: bsize * bavail };
};

export const measureFolder = (folder: string) => inTime(`room in ${folder}`, () => spaceIn(folder), ANSWERS_WITHIN_MS);

/** Fails when a recording could not begin there. */
export const needRoom = async (folder: string): Promise<void> => {
  const { totalBytes, freeBytes } = await inTime(`room in ${folder}`, () => spaceIn(folder), AWAKE_WITHIN_MS);
  if (totalBytes > 0 && freeBytes < LEAST_ROOM_BYTES) throw new Error(reasonOf({ code: 'ENOSPC' }, ''));
};

/** Makes an empty file and deletes it; fails with a sentence when that cannot be done. */
export const tryFolder = (folder: string): Promise<void> =>
  inTime(
    `file in ${folder}`,
    async () => {
      await makeFolder(folder);
      const file = join(folder, `.varnelo-${process.pid}.tmp`);
      try {
        await (await open(file, 'w')).close();
        await rm(file);
      } catch (error) {
        throw new Error(`${reasonOf(error, 'No file can be written there.')} Choose another folder for recordings.`);
      }
    },
    ANSWERS_WITHIN_MS,
  );
