import { call, type Failure, message, shapedCall, shapedMessage } from '../declaration';

/** `empty` when there was nothing to hand on. */
export type LogRefusal = Failure & { empty?: true };
/** Its length is in characters for a copy, in bytes for a file. */
export type HandedOnLog = { ok: true; lineCount: number; byteLength: number; filePath?: string } | LogRefusal;

/** The log of one launch, as it lies on the disk. */
export type SessionLogEntry = {
  name: string;
  size: number;
  modifiedAtMs: number;
  startedAtMs: number;
  /** This launch's own. */
  current: boolean;
};
export type SessionLogList =
  | { ok: true; directory: string; sessions: SessionLogEntry[] }
  | (Failure & { directory?: string; sessions: SessionLogEntry[] });
/** Oldest first. Of a long log only the end is read. */
export type SavedSessionLog = { ok: true; name: string; truncated: boolean; lines: string[] } | Failure;

/** Texts are empty until the folder is known. `available` tells whether lines are written. */
export type SessionLogFolder = { ok: boolean; directory: string; filePath: string; available: boolean };
export type RevealedLogFolder = { ok: true; directory: string } | (Failure & { directory?: string });
export type SavedLogBundle = { ok: true; filePath: string; sessions: number; byteLength: number } | LogRefusal;

const logEvent = (level: string, category: string, message: string) => ({ level, category, message });
const logName = (name: string) => ({ name });
/** The keys are those that the page knows: a log may repeat them in any sentence. */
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
