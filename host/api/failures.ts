import { fieldsOf, firstText } from './reading';

type Answered = { status?: number; data?: unknown; headers?: Headers; cause?: unknown };

/** A call that brought no success: the server refused it, or never answered. */
export class ApiFailure extends Error {
  /** Missing when no server answered. */
  readonly status?: number;
  readonly data?: unknown;
  readonly headers?: Headers;

  constructor(message: string, { status, data, headers, cause }: Answered = {}) {
    super(message, { cause });
    this.name = 'ApiFailure';
    this.status = status;
    this.data = data;
    this.headers = headers;
  }
}

const bodyOf = (failure: unknown) => (failure instanceof ApiFailure ? failure.data : undefined);
export const statusOf = (failure: unknown): number => (failure instanceof ApiFailure ? (failure.status ?? 0) : 0);

/** What the operator is told: the server's own words where it has some. */
export const normalizeAxiosError = (failure: unknown, fallback = 'Request failed'): string => {
  const body = bodyOf(failure);
  if (typeof body === 'string' && body.trim()) return body;
  const { message, error } = fieldsOf(body);
  return firstText(message, error, failure instanceof Error && failure.message) || fallback;
};

const NETWORK_AUTHENTICATION_REQUIRED = 511;

/** The server has changed its key since it was fetched. */
export const isMissingOrInvalidVarNeloKey = (failure: unknown): boolean => {
  if (statusOf(failure) === NETWORK_AUTHENTICATION_REQUIRED) return true;
  const body = bodyOf(failure);
  const { message, error } = fieldsOf(body);
  return /varnelo key|x-varnelo-key|missing.*key/is.test(firstText(body, message, error));
};
