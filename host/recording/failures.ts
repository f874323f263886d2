/*
 * Turns a rejected handler into a failure answer, so the caller gets a message instead of an
 * error.
 */
import type { Failure } from '../../bridge/declaration';
import { messageOf } from '../../bridge/reading';
import { fileFailure } from '../files/failures';
import type { HostLog } from '../hostLog/hostLog';

export type RecordingLog = Pick<HostLog, 'info' | 'warn' | 'error'>;

/** Wraps a handler so that its errors become answers. */
export const answering =
  <Request, Answer>(
    handler: (request: Request) => Promise<Answer>,
    otherwise: string,
    onFailure?: (message: string) => void,
  ) =>
  (request: Request): Promise<Answer | Failure> =>
    handler(request).catch((error) => {
      // The callback gets the error's own message for the log, while the answer carries the text
      // that `fileFailure` chooses.
      onFailure?.(messageOf(error, otherwise));
      return { ok: false, message: fileFailure(error, otherwise) };
    });
