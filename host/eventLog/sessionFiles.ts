import { createReadStream } from 'node:fs';
import { access, constants, lstat, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

const PREFIX = 'varnelo-session-';
const SUFFIX = '.log';
const STARTED = /^varnelo-session-(\d{4})-(\d\d)-(\d\d)_(\d\d)-(\d\d)-(\d\d)\b/;
const OWNER = /\.([\w-]+)\.log$/;
const MAX_LISTED_SESSIONS = 200;
const MAX_READ_BYTES = 8 * 1024 * 1024;

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** Uses the local time, so that operators recognise their session. The names sort by time. */
export const sessionLogFileName = (now: Date, account = ''): string => {
  const day = [now.getFullYear(), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())].join('-');
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join('-');
  return `${PREFIX}${day}_${time}${account && `.${account}`}${SUFFIX}`;
};

/**
 * Other files in the folder are never listed, read or deleted. A name with a separator would lead out of the folder.
 */
export const isSessionLogFile = (name: string): boolean =>
  name.startsWith(PREFIX) && name.endsWith(SUFFIX) && !/[/\\]/.test(name);

export const sessionStartedAt = (name: string): number | undefined => {
  const [year, month, ...rest] = (STARTED.exec(name) ?? []).slice(1).map(Number);
  if (year === undefined || month === undefined) return undefined;
  const [day, hours, minutes, seconds] = rest;
  return new Date(year, month - 1, day, hours, minutes, seconds).getTime();
};

/** Logs from before a sign-in, and from earlier releases, belong to no account. */
const isOfAnother = (name: string, account: string | undefined): boolean => {
  const owner = OWNER.exec(name)?.[1];
  return owner !== undefined && owner !== account;
};

/** Newest first, without those of other accounts. A missing folder counts as empty. */
export const listSessionLogs = async (directory: string, account: string | undefined) => {
  const found = await readdir(directory).catch(() => []);
  const names = found.filter((name) => isSessionLogFile(name) && !isOfAnother(name, account));
  const entries = await Promise.all(
    names.map(async (name) => {
      const { size, mtimeMs } = await stat(join(directory, name)).catch(() => ({ size: 0, mtimeMs: 0 }));
      return { name, size, modifiedAtMs: mtimeMs, startedAtMs: sessionStartedAt(name) ?? mtimeMs };
    }),
  );
  return entries.sort((one, other) => other.startedAtMs - one.startedAtMs).slice(0, MAX_LISTED_SESSIONS);
};

/** Returns some whole lines at a time, so that the host can do other work in between. */
async function* linesBetween(file: string, start: number, size: number): AsyncGenerator<string[]> {
  if (size === 0) return;
  let rest = '';
  // When only the end of a log is read, it begins in the middle of a line.
  let isWhole = start === 0;
  for await (const piece of createReadStream(file, { start, end: size - 1, encoding: 'utf8' })) {
    // Only the new part is searched, because a long line may span many pieces.
    const [end = '', ...begun] = piece.split('\n');
    rest += end;
    if (begun.length === 0) continue;
    const lines = [rest, ...begun].map((line) => line.replace(/\r$/, ''));
    rest = lines.pop() ?? '';
    if (!isWhole) {
      lines.shift();
      isWhole = true;
    }
    yield lines.filter(Boolean);
  }
  if (rest) yield [rest];
}

/**
 * Opens a session's log. Of a long one, only the end is read, where the failure is. Reading it again gives the same
 * lines.
 */
export const openSessionFile = async (directory: string, name: string, maxBytes = MAX_READ_BYTES) => {
  const file = join(directory, name);
  const found = isSessionLogFile(name) ? await lstat(file) : undefined;
  // A link could lead to any other file of the operator.
  if (!found?.isFile()) throw new Error('That is not a Studio session log.');
  await access(file, constants.R_OK);
  const { size } = found;
  return { truncated: size > maxBytes, lines: () => linesBetween(file, Math.max(0, size - maxBytes), size) };
};
