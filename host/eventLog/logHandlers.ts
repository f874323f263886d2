/*
 * Answers the page's requests to copy, export, bundle, list, read and reveal event logs, and takes
 * in the lines and events it sends. Lines from the page are redacted and lose their blank ones
 * before they reach the clipboard, an export or the session log. Both exports check that there is
 * something to save, then ask for a path, then write. The session log supplies the folder and file
 * names; while its folder is an empty string, bundle, list, read and reveal requests are refused.
 */
import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type {
  HandedOnLog,
  LogRefusal,
  RevealedLogFolder,
  SavedLogBundle,
  SavedSessionLog,
  SessionLogList,
} from '../../bridge/app/logs';
import type { Failure } from '../../bridge/declaration';
import { fileStamp } from '../../bridge/media/recording';
import { fileFailure } from '../files/failures';
import { writeFileInBackground } from '../files/writing';
import { redactLogLines } from '../hostLog/redaction';
import type { Shared } from '../shared';
import { copyAndVerify } from '../system/clipboard';
import { openSessionFile } from './sessionFiles';
import type { SessionLog } from './sessionLog';
import { supportBundle } from './supportBundle';

type Given = Pick<Shared, 'bridge' | 'clipboard' | 'chooseFileToSave' | 'openFolder' | 'log'> & {
  folders: Pick<Shared['folders'], 'documents'>;
  sessionLog: SessionLog;
  /** Facts about this computer for the support team. */
  diagnostics: () => Promise<Record<string, string>>;
  /** The stream keys that the operator has saved on this computer. */
  savedStreamKeys: () => string[];
};

const NO_FOLDER: Failure = { ok: false, message: 'The Studio log folder is unavailable in this build.' };
const CANCELED: Failure = { ok: false, canceled: true, message: 'Export canceled.' };
const NO_SESSIONS = 'There are no session logs to send yet.';

const empty = (message: string): LogRefusal => ({ ok: false, empty: true, message });
/**
 * Takes whatever the page sent. Blank lines are dropped after redaction, so a request with nothing
 * but blanks counts as empty.
 */
const readable = (lines: unknown): string[] => redactLogLines(lines).filter((line) => line.trim());

/** Saves and copies the event log. Every line is redacted here, even if the page has already done so. */
export const registerStudioLogHandlers = ({ bridge, sessionLog, log, ...given }: Given): void => {
  const askWhere = (title: string, name: string) =>
    given.chooseFileToSave({
      title,
      suggested: join(given.folders.documents, `${name}-${fileStamp(Date.now())}.txt`),
      filter: { name: 'Text log', extensions: ['txt', 'log'] },
    });

  /** Reports a failure to the operator and to the host log. */
  const refusing = (what: string, error: unknown, otherwise: string): Failure => {
    const message = fileFailure(error, otherwise);
    log.error('logs', `${what}: ${message}`);
    return { ok: false, message };
  };

  const copy = async (asked: unknown): Promise<HandedOnLog> => {
    const lines = readable(asked);
    if (lines.length === 0) return empty('There are no logs to copy yet.');
    const text = lines.join('\n');
    const copied = await copyAndVerify(text, given.clipboard);
    return copied.ok ? { ok: true, lineCount: lines.length, byteLength: text.length } : copied;
  };

  const exportLog = async (asked: unknown): Promise<HandedOnLog> => {
    const lines = readable(asked);
    if (lines.length === 0) return empty('There are no logs to export yet.');
    const text = lines.join('\n');
    try {
      const filePath = await askWhere('Export Studio event log', 'VarNelo-event-log');
      // Without a path the operator has closed the dialog. This is returned as canceled and does
      // not go to the host log.
      if (!filePath) return CANCELED;
      await writeFileInBackground(filePath, text);
      return { ok: true, filePath, lineCount: lines.length, byteLength: Buffer.byteLength(text) };
    } catch (error) {
      return refusing('Event log export failed', error, 'Log export failed.');
    }
  };

  // Stops at the first log that opens, so one usable name is enough. Opening checks the name, the
  // file type and the read permission, but reads no lines.
  const canRead = async (directory: string, names: readonly string[]): Promise<boolean> => {
    for (const name of names) {
      const isThere = await openSessionFile(directory, name).then(
        () => true,
        () => false,
      );
      if (isThere) return true;
    }
    return false;
  };

  const exportBundle = async (chosen: unknown, shownKeys: unknown): Promise<SavedLogBundle> => {
    const directory = sessionLog.directory();
    if (!directory) return NO_FOLDER;
    const asked = Array.isArray(chosen) ? chosen.map(String) : [];
    // A missing or empty selection means all sessions that the current account may see.
    const names = asked.length > 0 ? asked : (await sessionLog.list()).map(({ name }) => name);
    // Checked before the dialog, so that nobody picks a place for a bundle that would have no
    // logs.
    if (!(await canRead(directory, names))) return empty(NO_SESSIONS);
    try {
      const filePath = await askWhere('Save Studio logs for support', 'VarNelo-logs');
      if (!filePath) return CANCELED;
      // Both counters grow only while the file is being written, because the bundle is a
      // generator. They are final once the write has finished.
      let sessions = 0;
      let byteLength = 0;
      const bundle = supportBundle({
        directory,
        names,
        diagnostics: await given.diagnostics(),
        streamKeys: [...(Array.isArray(shownKeys) ? shownKeys.map(String) : []), ...given.savedStreamKeys()],
        included: () => (sessions += 1),
      });
      // Passes the pieces on unchanged and counts their UTF-8 bytes on the way, so the whole
      // bundle is never held in memory just to measure it.
      const measured = async function* () {
        for await (const text of bundle) {
          byteLength += Buffer.byteLength(text);
          yield text;
        }
        // A log can disappear between the check above and this read. Throwing here makes the write
        // fail, instead of reporting success for a bundle with no session in it.
        if (sessions === 0) throw new Error(NO_SESSIONS);
      };
      await writeFileInBackground(filePath, measured());
      return { ok: true, filePath, sessions, byteLength };
    } catch (error) {
      return refusing('Support log bundle failed', error, 'Saving the log bundle failed.');
    }
  };

  bridge.answer('logs', 'copy', copy);
  bridge.answer('logs', 'export', exportLog);
  bridge.answer('logs', 'exportBundle', ({ names, streamKeys }) => exportBundle(names, streamKeys));
  // A single line may arrive without an array around it.
  bridge.receive('logs', 'append', (lines) => sessionLog.append(readable(Array.isArray(lines) ? lines : [lines])));
  // Events without a category or a message are dropped; a missing level becomes `info`.
  bridge.receive('logs', 'event', ({ level, category, message }) => {
    if (category && message) log.write(String(level || 'info'), String(category), String(message));
  });
  bridge.answer('logs', 'folder', () => ({
    ok: sessionLog.directory() !== '',
    directory: sessionLog.directory(),
    filePath: sessionLog.filePath(),
    available: sessionLog.isAvailable(),
  }));
  bridge.answer('logs', 'revealFolder', async (): Promise<RevealedLogFolder> => {
    const directory = sessionLog.directory();
    if (!directory) return NO_FOLDER;
    try {
      // The folder may not exist yet, for example when no write has succeeded so far.
      await mkdir(directory, { recursive: true });
      await given.openFolder(directory);
      return { ok: true, directory };
    } catch (error) {
      // The path is kept in the failure, so the page still knows which folder was meant.
      return { ...refusing('Opening the log folder failed', error, 'Unable to open the log folder.'), directory };
    }
  });
  bridge.answer('logs', 'list', async (): Promise<SessionLogList> => {
    const directory = sessionLog.directory();
    if (!directory) return { ...NO_FOLDER, sessions: [] };
    // The file name depends on the account that is signed in now, so the current mark moves to
    // another file after a sign-in.
    const own = basename(sessionLog.filePath());
    const sessions = (await sessionLog.list()).map((entry) => ({ ...entry, current: entry.name === own }));
    return { ok: true, directory, sessions };
  });
  bridge.answer('logs', 'read', async ({ name }): Promise<SavedSessionLog> => {
    const directory = sessionLog.directory();
    if (!directory) return NO_FOLDER;
    try {
      const session = await openSessionFile(directory, String(name));
      const lines: string[] = [];
      // Stored lines are redacted again, because a file may hold text that did not pass through
      // `append`.
      for await (const some of session.lines()) lines.push(...redactLogLines(some));
      return { ok: true, name: String(name), truncated: session.truncated, lines };
    } catch (error) {
      // Goes back to the page only; unlike a failed export, it leaves no entry in the host log.
      return { ok: false, message: fileFailure(error, 'The log could not be read.') };
    }
  });
};
