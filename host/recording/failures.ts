import type { Failure } from '../../bridge/declaration';
import type { ProductionLog } from '../logging/productionLog';

export type RecordingLog = Pick<ProductionLog, 'info' | 'warn' | 'error'>;

export const messageOf = (error: unknown, otherwise = 'unknown error'): string =>
  (error instanceof Error && error.message) || otherwise;

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | undefined)?.code;

/** The file keeps what it has, it only takes no more. A file on a memory card ends at 4 GB. */
export const isFull = (error: unknown): boolean => ['ENOSPC', 'EDQUOT', 'EFBIG'].includes(codeOf(error) ?? '');

export const DISK_FULL = 'The disk is full.';

/** The same in the words of an operator, where the system's own would say nothing. */
export const reasonOf = (error: unknown, otherwise?: string): string => {
  if (codeOf(error) === 'EFBIG') return 'The disk takes no larger file.';
  return isFull(error) ? DISK_FULL : messageOf(error, otherwise);
};

/** Turns what a handler throws into its answer. */
export const answering =
  <Request, Answer>(
    handler: (request: Request) => Promise<Answer>,
    otherwise: string,
    onFailure?: (message: string) => void,
  ) =>
  (request: Request): Promise<Answer | Failure> =>
    handler(request).catch((error) => {
      const message = messageOf(error, otherwise);
      onFailure?.(message);
      return { ok: false, message };
    });
