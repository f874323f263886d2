import type { Failure } from '../../bridge/declaration';
import { messageOf } from '../../bridge/reading';
import { codeOf, fileFailure } from '../files/failures';
import type { ProductionLog } from '../logging/productionLog';

export type RecordingLog = Pick<ProductionLog, 'info' | 'warn' | 'error'>;

/** A file that takes no more keeps what it has. */
export const isFull = (error: unknown): boolean => ['ENOSPC', 'EDQUOT', 'EFBIG'].includes(codeOf(error));

/** Turns what a handler throws into its answer. */
export const answering =
  <Request, Answer>(
    handler: (request: Request) => Promise<Answer>,
    otherwise: string,
    onFailure?: (message: string) => void,
  ) =>
  (request: Request): Promise<Answer | Failure> =>
    handler(request).catch((error) => {
      onFailure?.(messageOf(error, otherwise));
      return { ok: false, message: fileFailure(error, otherwise) };
    });
