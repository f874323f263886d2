import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Message } from '../../shell/index';
import { reasonOf } from '../files/failures';
import type { HostLog } from '../hostLog/hostLog';

const PROBE = Buffer.alloc(64 * 1024);

/** Many errors are caused by a folder that cannot be written, even if their message says something else. */
const complaintAbout = (folder: string): string => {
  const probe = join(folder, `probe-${process.pid}`);
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(probe, PROBE);
    return '';
  } catch (error) {
    return `It cannot save anything in ${folder}. ${reasonOf(error, '')}`;
  } finally {
    if (existsSync(probe)) rmSync(probe);
  }
};

type Given = { folders: readonly string[]; log: HostLog; showError: (message: Message) => void };

/** Explains why no window opened: in the terminal, and in a dialog that stays open after the program has ended. */
export const createOpeningFailure =
  ({ folders, log, showError }: Given) =>
  (error: unknown): void => {
    const { message = String(error), path } = (error ?? {}) as NodeJS.ErrnoException;
    log.error('crash', `Studio cannot open: ${message}`);
    const complaint = folders.map(complaintAbout).find(Boolean);
    const reason = complaint && path ? '' : message;
    const text = ['Studio cannot open.', reason, complaint].filter(Boolean);
    console.error(text.join(' '));
    showError({ title: 'VarNelo Studio', text: text.join('\n\n') });
  };
