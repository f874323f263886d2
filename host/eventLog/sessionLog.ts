import { appendFile, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileFailure } from '../files/failures';
import type { HostLog } from '../hostLog/hostLog';
import { isSessionLogFile, listSessionLogs, sessionLogFileName } from './sessionFiles';

const RETENTION_MS = 30 * 24 * 60 * 60 * 1000;

/** After a failure, the disk may be emptied or plugged in again. */
const TRY_AGAIN_MS = 60_000;
const SETTLES_WITHIN_MS = 2000;
/** What a session writes in some hours. Beyond that, the oldest text is lost. */
const MOST_WAITING = 20_000;

/**
 * Stores this launch's event log beside the operator's own files, one file for each account that signs in. It writes in
 * the background, so that a disk that does not answer holds up nothing. What the disk refuses waits for the next try.
 */
export const createSessionLog = (log: Pick<HostLog, 'warn' | 'error'>, account: () => string | undefined) => {
  let directory = '';
  let startedAt = new Date();
  let head = '';
  const begun = new Set<string>();
  let isAvailable = false;
  let waiting: { file: string; text: string }[] = [];
  let writing: Promise<void> | undefined;
  let retry: NodeJS.Timeout | undefined;

  const filePath = () => (directory ? join(directory, sessionLogFileName(startedAt, account())) : '');

  const writeWaiting = async () => {
    while (waiting.length > 0) {
      const file = waiting[0]?.file ?? '';
      const batch = waiting.filter((one) => one.file === file);
      const text = batch.map((one) => one.text).join('');
      try {
        await mkdir(directory, { recursive: true });
        await appendFile(file, begun.has(file) ? text : head + text);
      } catch (error) {
        if (isAvailable || !retry) log.error('logs', `Session log unavailable: ${fileFailure(error, 'unknown error')}`);
        isAvailable = false;
        retry = setTimeout(flush, TRY_AGAIN_MS);
        retry.unref();
        return;
      }
      begun.add(file);
      isAvailable = true;
      retry = undefined;
      waiting = waiting.filter((one) => !batch.includes(one));
    }
  };
  const flush = () => {
    writing ??= writeWaiting().finally(() => {
      writing = undefined;
    });
  };
  const write = (text: string) => {
    waiting = [...waiting, { file: filePath(), text }].slice(-MOST_WAITING);
    if (!retry) flush();
  };

  return {
    directory: () => directory,
    filePath,
    list: () => listSessionLogs(directory, account()),
    isAvailable: () => isAvailable,
    open: (studioRoot: string, program: string, now = new Date()) => {
      directory = join(studioRoot, 'logs');
      startedAt = now;
      head = `${program} - session started ${now.toISOString()}\n`;
      write('');
    },
    /** Resolves when all lines are on the disk, or were refused. At a quit, nobody waits for a drive that hangs. */
    settled: async () => Promise.race([writing, sleep(SETTLES_WITHIN_MS, undefined, { ref: false })]),
    /** Writes the lines of one call together. */
    append: (lines: readonly string[]) => {
      if (directory && lines.length > 0) write(lines.map((line) => `${line}\n`).join(''));
    },
    removeExpired: async (now = Date.now()) => {
      const names = await readdir(directory).catch(() => []);
      for (const name of names.filter(isSessionLogFile)) {
        try {
          const file = join(directory, name);
          if (now - (await stat(file)).mtimeMs > RETENTION_MS) await rm(file);
        } catch (error) {
          log.warn('logs', `could not remove ${name}: ${fileFailure(error, 'unknown error')}`);
        }
      }
    },
  };
};
export type SessionLog = ReturnType<typeof createSessionLog>;
