import { open as createFile, mkdir, readdir, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { codeOf, reasonOf } from '../files/failures';
import { discard } from './fileNames';

const MEGABYTE = 1024 * 1024;
/** A recording leaves this much free, because the Studio and other programs need it: a sign-in, for example. */
export const LEFT_FREE_BYTES = 32 * MEGABYTE;
/** Half a minute more at the highest quality. With less space, a recording would end before it is useful. */
const LEAST_ROOM_BYTES = LEFT_FREE_BYTES + 32 * MEGABYTE;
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
    throw new Error('The disk is not responding.');
  });
  return Promise.race([answer, late]);
};

const NOT_THERE = ['EACCES', 'EPERM', 'ENOENT', 'ENOTDIR'];

/**
 * Studio makes its own folder, and one that the operator has just chosen. Later, a missing one may be on a disk that is
 * away, and must not be made in its place.
 */
export type RecordingFolder = { path: string; mayBeMade: boolean };

const open = async ({ path, mayBeMade }: RecordingFolder): Promise<void> => {
  try {
    if (mayBeMade) await mkdir(path, { recursive: true });
    else await readdir(path);
  } catch (error) {
    throw NOT_THERE.includes(codeOf(error)) ? new Error(`${path} is not available.`) : error;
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

export const TOO_LITTLE_ROOM = 'The disk has too little room.';

/** Some network drives do not tell their size. */
export const hasRoom = async (path: string, bytes: number): Promise<boolean> => {
  const { bsize, blocks, bavail } = await statfs(path);
  return blocks === 0 || bsize * bavail >= bytes;
};

const createIn = async (folder: RecordingFolder, bytes: number): Promise<void> => {
  await open(folder);
  if (!(await hasRoom(folder.path, bytes))) throw new Error(TOO_LITTLE_ROOM);
  const path = join(folder.path, `.varnelo-${process.pid}.tmp`);
  const file = await createFile(path, 'w');
  try {
    // A disk that has just been unplugged still seems to take new files.
    await file.sync();
  } finally {
    await file.close();
    await discard(path);
  }
};

/** Why this much cannot be written to the folder now, as a sentence for the operator. Empty if it can. */
export const obstacleIn = (folder: RecordingFolder, bytes = LEAST_ROOM_BYTES): Promise<string> =>
  inTime(`${bytes} bytes in ${folder.path}`, () => createIn(folder, bytes), AWAKE_WITHIN_MS).then(
    () => '',
    (error) => reasonOf(error, 'No file can be written there.'),
  );
