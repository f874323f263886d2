import { execFileSync } from 'node:child_process';
import {
  closeSync,
  constants,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { registerStudioLogHandlers } from './logHandlers';
import { sessionLogFileName } from './sessionFiles';
import { createSessionLog } from './sessionLog';

const DAY_MS = 24 * 60 * 60 * 1000;
const MEBIBYTE = 1024 * 1024;

/**
 * Shared by `launch`, `put` and the tests, and replaced before each test. Code that runs while the
 * tests are being collected would still see the empty string.
 */
let home = '';
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'varnelo-logs-'));
});
afterEach(() => rmSync(home, { recursive: true }));

type Answer = { ok: boolean; message?: string; [field: string]: unknown };

/** One launch, with its own folder and clipboard. Its dialog returns the path in `chosen`. */
const launch = ({ opened = true } = {}) => {
  const told: string[] = [];
  // `push` returns the new length, so the comparison is true and gives the logger a boolean
  // result.
  const tell = (category: string, message: string) => told.push(`${category}: ${message}`) > 0;
  const log = {
    info: tell,
    warn: tell,
    error: tell,
    dir: () => null,
    // Leaves out the level, so that entries written this way look like the others in `told`.
    write: (_: string, ...rest: [string, string]) => tell(...rest),
  };
  const bridge = createBridgeHandlers(mainWindowBridge);
  // An object, so that a test can change the account later. The session log asks for it anew each
  // time it builds a file name or a list.
  const signedIn = { account: undefined as string | undefined };
  const sessionLog = createSessionLog(log, () => signedIn.account);
  // Without a `chosen` path the dialog acts as if it was canceled. `asked` counts how often it was
  // opened.
  const desktop = { chosen: undefined as string | undefined, asked: 0, clipboard: '' };
  registerStudioLogHandlers({
    bridge,
    sessionLog,
    clipboard: {
      isAvailable: () => true,
      write: async (text) => {
        desktop.clipboard = text;
      },
      // Gives back what was written, so a copy that is checked by reading it again succeeds.
      read: async () => desktop.clipboard,
    },
    folders: { documents: home },
    diagnostics: async () => ({ version: '1.2.3', platform: '' }),
    savedStreamKeys: () => ['saved-key-51c'],
    chooseFileToSave: async () => {
      desktop.asked += 1;
      return desktop.chosen;
    },
    openFolder: async () => {},
    log,
  });
  // Months count from zero, so this is 3 February 2026, 04:05:06 local time, which gives the file
  // name in `OWN`.
  if (opened) sessionLog.open(home, 'Studio 1.2.3', new Date(2026, 1, 3, 4, 5, 6));
  return {
    told,
    desktop,
    signedIn,
    sessionLog,
    ask: async (channel: string, request?: unknown) => {
      await sessionLog.settled();
      return (await bridge.call(channel, request, {} as Page)) as Answer;
    },
    // A message has no answer to wait for, so the lines may not be on the disk yet when this
    // returns.
    append: (lines: unknown) => bridge.message('logs:append', lines, {} as Page),
  };
};
/**
 * Places a file directly in the log folder, past the redaction that `append` applies. An existing
 * file is replaced.
 */
const put = (name: string, content: string) => {
  mkdirSync(join(home, 'logs'), { recursive: true });
  writeFileSync(join(home, 'logs', name), content);
};
const OWN = 'varnelo-session-2026-02-03_04-05-06.log';
const SECRET = 'Authorization: Bearer abc.def-ghi';

test('a launch writes each line separately, without blank lines and secrets', async () => {
  const { append, sessionLog } = launch();
  append(['', '  ', '10:00 [app] one', `10:01 ${SECRET}`]);
  append('10:02 [app] alone');
  await sessionLog.settled();
  const [head, ...lines] = readFileSync(join(home, 'logs', OWN), 'utf8').split('\n');
  expect(head).toMatch(/^Studio 1\.2\.3 - session started 20\d\d-.*Z$/);
  // The last, empty element comes from the line break that ends the file.
  expect(lines).toEqual(['10:00 [app] one', '10:01 Authorization: ***', '10:02 [app] alone', '']);
});

test('each account has its own logs, and sees no others', async () => {
  const { ask, append, signedIn, sessionLog } = launch();
  const seen: Record<string, string[]> = {};
  // The third round returns to the first account. The start time has not changed, so its line
  // joins the same file and the number of files stays the same.
  for (const account of ['ines', 'omar', 'ines']) {
    signedIn.account = account;
    append(`by ${account}`);
    await sessionLog.settled();
    const sessions = (await ask('logs:list')).sessions as { name: string; current: boolean }[];
    const own = sessions.find(({ current }) => current)?.name;
    // The first line is the session's heading and is skipped. The second round of `ines`
    // overwrites the result of her first.
    seen[account] = [String(sessions.length), ...((await ask('logs:read', { name: own })).lines as string[]).slice(1)];
  }
  // Each account sees two logs: its own, and the one begun at launch before anybody signed in. The
  // other account's file is left out.
  expect(seen).toEqual({ ines: ['2', 'by ines', 'by ines'], omar: ['2', 'by omar'] });
});

test('a log folder that cannot be used is reported once, and gets all lines when it is back', async () => {
  // A plain file with the folder's name makes creating the folder fail on every try.
  writeFileSync(join(home, 'logs'), 'a file in its place');
  // Must come before the launch, because the first failed write already sets the timer for the
  // next try.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const { append, told, ask, sessionLog } = launch();
  for (const line of ['one', 'two']) {
    append(line);
    await sessionLog.settled();
    // Sixty seconds is the wait between tries, so each round triggers one more failing write.
    await vi.advanceTimersByTimeAsync(60_000);
    await sessionLog.settled();
  }
  expect(told).toHaveLength(1);
  // `ok` only says that the folder is known; `available` says whether the last write worked.
  expect(await ask('logs:folder')).toMatchObject({ ok: true, available: false });
  expect(await ask('logs:list')).toMatchObject({ ok: true, sessions: [] });

  // With the obstacle gone, the next try creates the folder and writes the waiting lines in their
  // order.
  rmSync(join(home, 'logs'));
  await vi.advanceTimersByTimeAsync(60_000);
  await sessionLog.settled();
  vi.useRealTimers();
  expect(
    readFileSync(join(home, 'logs', OWN), 'utf8')
      .split('\n')
      .slice(1),
  ).toEqual(['one', 'two', '']);
});

test('a drive that hangs does not keep Studio from closing', async () => {
  const { sessionLog } = launch({ opened: false });
  // Created by hand, because this launch has not opened its log and the pipe needs a folder to
  // stand in.
  mkdirSync(join(home, 'logs'));
  const at = new Date(2026, 1, 3);
  // Like a dead network drive, a pipe without a reader never answers.
  const pipe = join(home, 'logs', sessionLogFileName(at));
  // Opening a pipe for writing blocks until somebody opens it for reading, so the append hangs
  // without an error.
  execFileSync('mkfifo', [pipe]);
  sessionLog.open(home, 'Studio 1.2.3', at);
  // Settling gives up after two seconds. Four seconds leave room for that, and still end the test
  // if it waits forever.
  const outcome = await Promise.race([sessionLog.settled().then(() => 'closes'), sleep(4000, 'waits')]);
  // Opening the other end releases the blocked write. It happens before the expectation, so that a
  // failing test does not leave the write hanging.
  closeSync(openSync(pipe, constants.O_RDONLY | constants.O_NONBLOCK));
  expect(outcome).toBe('closes');
});

test('only session logs older than thirty days are deleted', async () => {
  const { sessionLog } = launch();
  await sessionLog.settled();
  const now = Date.now();
  // One second on either side of the limit. The third file is far older, but its name is not that
  // of a session log.
  const aged = { 'varnelo-session-old.log': 30 * DAY_MS + 1000, 'varnelo-session-kept.log': 30 * DAY_MS - 1000 };
  for (const [name, ageMs] of Object.entries({ ...aged, 'notes.log': 99 * DAY_MS })) {
    put(name, 'x');
    // `utimesSync` takes seconds, while the ages are in milliseconds.
    utimesSync(join(home, 'logs', name), (now - ageMs) / 1000, (now - ageMs) / 1000);
  }
  await sessionLog.removeExpired(now);
  expect(readdirSync(join(home, 'logs')).sort()).toEqual(['notes.log', OWN, 'varnelo-session-kept.log']);
});

test('the sessions are listed newest first, at most two hundred, with this launch marked', async () => {
  const { ask, sessionLog } = launch();
  await sessionLog.settled();
  // Days beyond the end of January roll over into the next months: day 210 is 29 July 2025.
  for (let day = 1; day <= 210; day++) put(sessionLogFileName(new Date(2025, 0, day)), 'x');
  // The name holds no date, so the file is sorted by its modification time, which is now.
  put('varnelo-session-unnamed.log', 'x');
  const sessions = (await ask('logs:list')).sessions as { name: string; current: boolean }[];
  // The folder holds 210 dated logs, this launch's log and the unnamed one. Of these 212, the
  // twelve oldest are cut off.
  expect(sessions).toHaveLength(200);
  expect(sessions.slice(0, 3).map(({ name, current }) => [name, current])).toEqual([
    ['varnelo-session-unnamed.log', false],
    [OWN, true],
    ['varnelo-session-2025-07-29_00-00-00.log', false],
  ]);
});

test.each(['../secret.log', 'varnelo-session-/../../x.log', 'varnelo-session-\\x.log', '/etc/passwd', 'notes.log'])(
  'no page reads %s',
  async (name) => {
    // The name alone decides, before the disk is touched. The second name has the right beginning
    // and ending, and fails only because of its separators.
    expect(await launch().ask('logs:read', { name })).toEqual({
      ok: false,
      message: 'That is not a Studio session log.',
    });
  },
);

test('a link among the logs is not followed', async () => {
  const { ask, desktop, sessionLog } = launch();
  await sessionLog.settled();
  // This launch's own log is readable, so the bundle is written and there is a file to search for
  // the private text.
  desktop.chosen = join(home, 'bundle.txt');
  writeFileSync(join(home, 'diary.txt'), 'private');
  symlinkSync(join(home, 'diary.txt'), join(home, 'logs', 'varnelo-session-x.log'));
  expect((await ask('logs:read', { name: 'varnelo-session-x.log' })).ok).toBe(false);
  // Without names, all listed logs are bundled. The link is listed because of its name, but
  // refused when it is opened.
  await ask('logs:export-bundle');
  expect(readFileSync(desktop.chosen, 'utf8')).not.toContain('private');
});

test('a session of up to 8 MiB is read completely; of a longer one, whole lines from the end', async () => {
  const { ask } = launch();
  // A three-byte character crosses every border between two pieces.
  const line = `${'€'.repeat(341)}\n`;
  // A line takes 341 × 3 + 1 = 1024 bytes, so 8 × 1024 of them reach the limit exactly, and
  // nothing may be cut.
  const whole = line.repeat(8 * 1024);
  expect(Buffer.byteLength(whole)).toBe(8 * MEBIBYTE);
  put('varnelo-session-a.log', whole);
  // The secret has 33 bytes and the line ends add 4, while the cut at the end removes 4. The file
  // is thus 33 bytes over the limit, and reading starts right behind the secret.
  put('varnelo-session-b.log', `${SECRET}\r\n\r\n${whole.slice(0, -2)}`);
  // Has Windows line ends, a blank line and no line break at the end; the last line must still be
  // returned.
  put('varnelo-session-c.log', `first\r\n\r\n${SECRET}`);
  const read = async (letter: string) => {
    const { truncated, lines } = await ask('logs:read', { name: `varnelo-session-${letter}.log` });
    return { truncated, lines: lines as string[] };
  };
  const entire = await read('a');
  // The set shrinks 8192 equal lines to one, so a single damaged character would show up as a
  // second entry.
  expect([entire.truncated, entire.lines.length, new Set(entire.lines)]).toEqual([false, 8192, new Set([line.trim()])]);
  const end = await read('b');
  // The last line is left out of the comparison, because it is one character shorter than the
  // others.
  expect([end.truncated, new Set(end.lines.slice(0, -1))]).toEqual([true, new Set([line.trim()])]);
  expect((await read('c')).lines).toEqual(['first', 'Authorization: ***']);
});

test('the log is copied and exported without its secrets, and a cancelled or failed export leaves no file', async () => {
  const { ask, desktop, told } = launch();
  const lines = ['one', ' ', SECRET];
  // The blank line is not counted. The text is `one`, a line break and 18 redacted characters: 3 +
  // 1 + 18 = 22.
  expect(await ask('logs:copy', lines)).toEqual({ ok: true, lineCount: 2, byteLength: 22 });
  expect(desktop.clipboard).toBe('one\nAuthorization: ***');
  expect(await ask('logs:copy', [' '])).toMatchObject({ empty: true, message: 'There are no logs to copy yet.' });

  expect(await ask('logs:export', lines)).toMatchObject({ canceled: true, message: 'Export canceled.' });
  // Canceling is not a failure, so the host log stays empty.
  expect(told).toEqual([]);
  desktop.chosen = join(home, 'missing', 'log.txt');
  expect(await ask('logs:export', lines)).toMatchObject({ message: 'The file or its folder is no longer there.' });
  expect(told).toEqual(['logs: Event log export failed: The file or its folder is no longer there.']);
  // A folder at the chosen path makes the write fail at its destination, although the parent
  // folder exists.
  mkdirSync(join(home, 'full.txt'));
  desktop.chosen = join(home, 'full.txt');
  expect((await ask('logs:export', lines)).ok).toBe(false);
  // Also shows that the failed write left no partial or temporary file behind.
  expect(readdirSync(home).sort()).toEqual(['full.txt', 'logs']);

  desktop.chosen = join(home, 'log.txt');
  expect(await ask('logs:export', lines)).toMatchObject({ ok: true, filePath: desktop.chosen, lineCount: 2 });
  expect(readFileSync(desktop.chosen, 'utf8')).toBe('one\nAuthorization: ***');
});

test('a support bundle contains the readable logs, and names the others', async () => {
  const { ask, desktop, sessionLog } = launch();
  await sessionLog.settled();
  desktop.chosen = join(home, 'bundle.txt');
  const gone = 'varnelo-session-gone.log';
  expect(await ask('logs:export-bundle', { names: [gone] })).toMatchObject({ empty: true });
  // The dialog was not opened, since the only requested log does not exist.
  expect(desktop.asked).toBe(0);

  // Replaces the launch's own file, heading included. Three lines remain once the blank one is
  // dropped.
  put(OWN, `one\n\n${SECRET}\nno saved-key-51c, no shown-key-7f3\n`);
  // One key comes from the page and the other from the saved ones; both must be hidden in the
  // bundle.
  const saved = await ask('logs:export-bundle', { names: [gone, OWN], streamKeys: ['shown-key-7f3'] });
  const text = readFileSync(desktop.chosen, 'utf8');
  // The answer counts the one log that was included, while the text of the bundle says 2, the
  // number of requested names.
  expect(saved).toEqual({ ok: true, filePath: desktop.chosen, sessions: 1, byteLength: Buffer.byteLength(text) });
  const rule = '='.repeat(78);
  // The line with the time of creation differs on each run, so it is left out.
  expect(text.split('\n').filter((line) => !line.startsWith('generated: '))).toEqual([
    'VarNelo Studio - support log bundle',
    'version: 1.2.3',
    'sessions: 2',
    '',
    ...[rule, `SESSION ${gone}`, '(this log could not be read: The file or its folder is no longer there.)', ''],
    ...[rule, `SESSION ${OWN}`, `started: ${new Date(2026, 1, 3, 4, 5, 6).toISOString()}`, 'lines: 3', rule],
    'one',
    'Authorization: ***',
    'no ***, no ***',
    '',
  ]);
  expect(readdirSync(home).sort()).toEqual(['bundle.txt', 'logs']);
});

test('before the folder is known nothing is written, listed or revealed', async () => {
  const { ask, append, told } = launch({ opened: false });
  // Sent while the folder is unknown, this line is dropped and does not wait for a later `open`.
  append('early');
  const message = 'The Studio log folder is unavailable in this build.';
  for (const channel of ['logs:list', 'logs:read', 'logs:reveal-folder', 'logs:export-bundle']) {
    expect(await ask(channel)).toMatchObject({ ok: false, message });
  }
  expect(await ask('logs:folder')).toEqual({ ok: false, directory: '', filePath: '', available: false });
  // Dropping it is silent: nothing is reported, and no folder is created.
  expect([told, readdirSync(home)]).toEqual([[], []]);
});
