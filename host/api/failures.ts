import { fieldsOf, firstText, isRecord } from '../../bridge/reading';

type Answered = { status?: number; data?: unknown; headers?: Headers; cause?: unknown };

/** A call that failed: the server refused it, or did not answer. */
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
 * For an answer that was cut off, or that did not come from the service although its status looks right. It must not be
 * read as an empty answer, because the operator's data would then be discarded.
 */
export const unreadableAnswer = (cause?: unknown): ApiFailure =>
  new ApiFailure('The answer of the VarNelo server could not be read. Please try again.', { cause });

const bodyOf = (failure: unknown) => (failure instanceof ApiFailure ? failure.data : undefined);
export const statusOf = (failure: unknown): number => (failure instanceof ApiFailure ? (failure.status ?? 0) : 0);

/**
 * True when the answer comes from the service itself. A portal or proxy uses the same statuses, but sends a web page or
 * plain text.
 */
export const isOwnAnswer = (data: unknown): boolean => isRecord(data);

/** The status that the service has sent; 0 when nothing came from the service itself. */
export const ownStatusOf = (failure: unknown): number => (isOwnAnswer(bodyOf(failure)) ? statusOf(failure) : 0);

export const SESSION_EXPIRED = 'Your session expired. Please sign in again.';
/** The messages of common token libraries. Servers pass them on. */
const ABOUT_A_TOKEN =
  /^\W*(jwt|json ?web ?token|token) (is )?(expired|malformed|invalid|must be provided)|^invalid token/i;

/** The message for the operator: the server's own words, if there are any. */
export const normalizeAxiosError = (failure: unknown, fallback = 'Request failed'): string => {
  const body = bodyOf(failure);
  const { message, error } = fieldsOf(body);
  const words = typeof body === 'string' && body.trim() ? body : firstText(message, error);
  if (ABOUT_A_TOKEN.test(words)) return SESSION_EXPIRED;
  return words || (failure instanceof Error && failure.message) || fallback;
};

export const NETWORK_AUTHENTICATION_REQUIRED = 511;

/** The refusal is about the program's own key for the server, and not about who is signed in. */
export const isAboutServerKey = (data: unknown): boolean => {
  const { message, error } = fieldsOf(data);
  return /varnelo key|x-varnelo-key|missing.*key/is.test(firstText(data, message, error));
};

/** True when the server has changed its key since we fetched it. */
export const isMissingOrInvalidVarNeloKey = (failure: unknown): boolean =>
  statusOf(failure) === NETWORK_AUTHENTICATION_REQUIRED || isAboutServerKey(bodyOf(failure));
