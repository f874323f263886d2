import { fieldsOf, firstText, isRecord } from '../../bridge/reading';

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

/**
 * For an answer that was cut off, or is not the service's although it came with its status. Read as it stands it would
 * say that there is nothing, and what the operator has would be thrown away.
 */
export const unreadableAnswer = (cause?: unknown): ApiFailure =>
  new ApiFailure('The answer of the VarNelo server could not be read. Please try again.', { cause });

const bodyOf = (failure: unknown) => (failure instanceof ApiFailure ? failure.data : undefined);
export const statusOf = (failure: unknown): number => (failure instanceof ApiFailure ? (failure.status ?? 0) : 0);

/**
 * Whether the service itself has spoken. A portal or a proxy on the way to it answers with the same statuses, but with
 * a page or a plain text.
 */
export const isOwnAnswer = (data: unknown): boolean => isRecord(data);

/** The status that the service has given; 0 when nothing of its own has arrived. */
export const ownStatusOf = (failure: unknown): number => (isOwnAnswer(bodyOf(failure)) ? statusOf(failure) : 0);

export const SESSION_EXPIRED = 'Your session expired. Please sign in again.';
/** How token libraries say so, and servers after them. */
const ABOUT_A_TOKEN =
  /^\W*(jwt|json ?web ?token|token) (is )?(expired|malformed|invalid|must be provided)|^invalid token/i;

/** What the operator is told: the server's own words where it has some. */
export const normalizeAxiosError = (failure: unknown, fallback = 'Request failed'): string => {
  const body = bodyOf(failure);
  const { message, error } = fieldsOf(body);
  const words = typeof body === 'string' && body.trim() ? body : firstText(message, error);
  if (ABOUT_A_TOKEN.test(words)) return SESSION_EXPIRED;
  return words || (failure instanceof Error && failure.message) || fallback;
};

const NETWORK_AUTHENTICATION_REQUIRED = 511;

/** The server has changed its key since it was fetched. */
export const isMissingOrInvalidVarNeloKey = (failure: unknown): boolean => {
  if (statusOf(failure) === NETWORK_AUTHENTICATION_REQUIRED) return true;
  const body = bodyOf(failure);
  const { message, error } = fieldsOf(body);
  return /varnelo key|x-varnelo-key|missing.*key/is.test(firstText(body, message, error));
};
