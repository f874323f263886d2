import { appendFileSync, mkdirSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { fileFailure } from '../files/failures';
import type { HostLog } from '../hostLog/hostLog';
import { isSessionLogFile, listSessionLogs, sessionLogFileName } from './sessionFiles';

const RETENTION_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * Stores this launch's event log beside the operator's own files, one file for each account that signs in. If the disk
 * does not accept it, the Studio works without it. After the first failure nothing more is written, so that a full disk
 * does not fail again for each line.
 */
export const createSessionLog = (log: Pick<HostLog, 'warn' | 'error'>, account: () => string | undefined) => {
  let directory = '';
  let startedAt = new Date();
  let head = '';
  const begun = new Set<string>();
  let isAvailable = false;

  const filePath = () => (directory ? join(directory, sessionLogFileName(startedAt, account())) : '');
  const write = (text: string) => {
    const file = filePath();
    try {
      appendFileSync(file, begun.has(file) ? text : head + text);
      begun.add(file);
      isAvailable = true;
    } catch (error) {
      isAvailable = false;
      log.error('logs', `Session log unavailable: ${fileFailure(error, 'unknown error')}`);
    }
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
      try {
        mkdirSync(directory, { recursive: true });
      } catch {
        // The first write reports the reason.
      }
      write('');
    },
    /** Writes the lines of one call together. */
    append: (lines: readonly string[]) => {
      if (isAvailable && lines.length > 0) write(lines.map((line) => `${line}\n`).join(''));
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
