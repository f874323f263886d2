import type { Failure } from '../../bridge/declaration';
import type { ProductionLog } from '../logging/productionLog';

export type RecordingLog = Pick<ProductionLog, 'info' | 'warn' | 'error'>;

export const messageOf = (error: unknown, otherwise = 'unknown error'): string =>
  (error instanceof Error && error.message) || otherwise;

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | undefined)?.code;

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
