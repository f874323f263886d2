import type { Failure } from '../../bridge/declaration';
import { messageOf } from '../../bridge/reading';
import { fileFailure } from '../files/failures';
import type { ProductionLog } from '../logging/productionLog';

export type RecordingLog = Pick<ProductionLog, 'info' | 'warn' | 'error'>;

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | undefined)?.code;

export const DISK_FULL = 'The disk is full.';
/** A file that takes no more keeps what it has. On a memory card it ends at 4 GB. */
const FULL: { [code: string]: string } = {
  ENOSPC: DISK_FULL,
  EDQUOT: DISK_FULL,
  EFBIG: 'The disk takes no larger file.',
};
const BROKEN = ['EIO', 'EROFS', 'ENODEV', 'ENXIO'];

export const isFull = (error: unknown): boolean => (codeOf(error) ?? '') in FULL;

/** The same in the words of an operator, where the system's own would say nothing. */
export const reasonOf = (error: unknown, otherwise: string): string => {
  const code = codeOf(error) ?? '';
  return FULL[code] ?? (BROKEN.includes(code) ? 'The disk cannot be written to.' : messageOf(error, otherwise));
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
      onFailure?.(messageOf(error, otherwise));
      return { ok: false, message: fileFailure(error, otherwise) };
    });
