import { call, type Failure, message, shapedCall, shapedMessage } from '../declaration';

/** `empty`: there was nothing to copy or save. */
export type LogRefusal = Failure & { empty?: true };
/** `byteLength` is in characters for a copy, and in bytes for a file. */
export type HandedOnLog = { ok: true; lineCount: number; byteLength: number; filePath?: string } | LogRefusal;

/** The log file of one launch. */
export type SessionLogEntry = {
  name: string;
  size: number;
  modifiedAtMs: number;
  startedAtMs: number;
  /** The log of this launch. */
  current: boolean;
};
export type SessionLogList =
  | { ok: true; directory: string; sessions: SessionLogEntry[] }
  | (Failure & { directory?: string; sessions: SessionLogEntry[] });
/** Oldest line first. Of a long log, only the end is read. */
export type SavedSessionLog = { ok: true; name: string; truncated: boolean; lines: string[] } | Failure;

/** The texts are empty until the folder is known. `available` says whether lines are written. */
export type SessionLogFolder = { ok: boolean; directory: string; filePath: string; available: boolean };
export type RevealedLogFolder = { ok: true; directory: string } | (Failure & { directory?: string });
export type SavedLogBundle = { ok: true; filePath: string; sessions: number; byteLength: number } | LogRefusal;

const logEvent = (level: string, category: string, message: string) => ({ level, category, message });
const logName = (name: string) => ({ name });
/** `streamKeys` are the keys that the page knows: a log may repeat them anywhere. */
const logNames = (names: readonly string[] = [], streamKeys: readonly string[] = []) => ({ names, streamKeys });

export const logs = {
  domain: 'logs',
  members: {
    copy: call<readonly string[], HandedOnLog>(),
    export: call<readonly string[], HandedOnLog>(),
    folder: call<undefined, SessionLogFolder>(),
    revealFolder: call<undefined, RevealedLogFolder>(),
    list: call<undefined, SessionLogList>(),
    event: shapedMessage(logEvent),
    append: message<string | readonly string[]>(),
    read: shapedCall<[name: string], { name: string }, SavedSessionLog>(logName),
    exportBundle: shapedCall<
      [names?: readonly string[], streamKeys?: readonly string[]],
      ReturnType<typeof logNames>,
      SavedLogBundle
    >(logNames),
  },
};
