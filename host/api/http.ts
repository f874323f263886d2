import { fieldsOf, textOf } from '../../bridge/reading';
import { ApiFailure, NETWORK_AUTHENTICATION_REQUIRED, unreadableAnswer } from './failures';

export type ApiOptions = {
  method?: string;
  /** Sent as JSON. Exceptions: bytes are sent unchanged, with the caller's `Content-Type`; a form sets its own. */
  body?: unknown;
  params?: Record<string, unknown>;
  signal?: AbortSignal;
};
type Given = ApiOptions & {
  headers: Headers;
  timeoutMs: number;
  /** A browser cancels a page's requests when the page closes. This keeps a request alive, which must then be small. */
  outlivesPage?: boolean;
};
export type ApiAnswer = {
  status: number;
  /** Missing if the answer was a web page, or a refusal in a text from another address. Neither is the service's. */
  data?: unknown;
};

const UNREACHABLE = 'The VarNelo server cannot be reached. Check your internet connection and try again.';
/** Does not advise anybody to restart the Studio: one lost answer leads here, even while a show is on air. */
const NOT_RUNNING =
  'The service on this computer cannot be reached. Try again. If that does not help, look for the reason in the terminal from which you started Studio.';
const TIMED_OUT = 'The VarNelo server did not answer in time. Please try again.';
const CANCELLED = 'The request was cancelled.';
const INTERCEPTED = 'This network wants you to sign in first. Open your browser, sign in, then try again.';
const NOT_TRUSTED =
  'The VarNelo server could not prove who it is. If this network has a sign-in page, open it in your browser, then try again.';

export const joinAddress = (base: string, path: string, params: Record<string, unknown> = {}): string => {
  const address = new URL(`${base.replace(/\/$/, '')}/${path.replace(/^\//, '')}`);
  for (const [name, value] of Object.entries(params))
    if (value !== undefined && value !== null) address.searchParams.append(name, String(value));
  return address.href;
};

/** Plain texts are also sent as "text/html", so only the first character shows the difference. */
const isWebPage = (text: string) => /^\s*</.test(text);

export const isSuccess = (status: number): boolean => status >= 200 && status < 300;

const decode = (text: string, { status, headers, redirected }: Response): unknown => {
  // The operator must not see a proxy's error page as a message.
  if (isWebPage(text)) return undefined;
  if (!text || !headers.get('content-type')?.includes('json'))
    return redirected && !isSuccess(status) ? undefined : text;
  try {
    return JSON.parse(text);
  } catch (cause) {
    if (isSuccess(status)) throw unreadableAnswer(cause);
    return /^\s*[[{]/.test(text) ? '' : text;
  }
};

/** The sign-in portal of a hotel or train answers every address with its own page. */
const isPortal = (status: number, text: string): boolean =>
  isWebPage(text) && (isSuccess(status) || status === NETWORK_AUTHENTICATION_REQUIRED);

/**
 * For addresses with https, a portal can only answer with a certificate of its own. So can a company's network, and a
 * server with a certificate that this computer does not know. An expired one, or one that is not valid yet, is left out:
 * it means that this computer's clock is wrong.
 */
const OF_SOMEBODY_ELSE = [
  'ERR_TLS_CERT_ALTNAME_INVALID',
  'DEPTH_ZERO_SELF_SIGNED_CERT',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
];
const isUntrusted = (failure: unknown): boolean =>
  failure instanceof Error && OF_SOMEBODY_ELSE.includes(textOf(fieldsOf(failure.cause).code));

const contentOf = (body: unknown) => {
  if (body instanceof FormData) return body;
  return body instanceof Uint8Array ? new Uint8Array(body) : JSON.stringify(body);
};

/** Sends one request. Every status outside 200 to 299 throws an `ApiFailure` with the server's answer. */
export const request = async (address: string, given: Given): Promise<ApiAnswer> => {
  const { method = 'GET', headers, body, signal, timeoutMs, outlivesPage = false } = given;
  const ending = new AbortController();
  const timer = setTimeout(() => ending.abort(TIMED_OUT), timeoutMs);
  const cancel = () => ending.abort(CANCELLED);
  signal?.addEventListener('abort', cancel, { once: true });
  if (signal?.aborted) cancel();

  // `fetch` must set this header itself: only it knows the separator between the parts of the form.
  if (body instanceof FormData) headers.delete('Content-Type');

  let answer: ApiAnswer;
  let answerHeaders: Headers;
  let intercepted: boolean;
  try {
    const response = await fetch(address, {
      method,
      headers,
      body: contentOf(body),
      signal: ending.signal,
      keepalive: outlivesPage,
    });
    // The timeout also covers the body, because a server may send the headers and then nothing more.
    const text = await response.text();
    answer = { status: response.status, data: decode(text, response) };
    intercepted = isPortal(response.status, text);
    answerHeaders = response.headers;
  } catch (cause) {
    if (cause instanceof ApiFailure) throw cause;
    if (ending.signal.aborted) throw new ApiFailure(String(ending.signal.reason), { cause });
    if (isUntrusted(cause)) throw new ApiFailure(NOT_TRUSTED, { cause });
    // `VARNELO_LOCAL_HOST` gives the local service other addresses, but only that service is called without encryption.
    const isOnThisComputer = new URL(address).protocol === 'http:';
    throw new ApiFailure(isOnThisComputer ? NOT_RUNNING : UNREACHABLE, { cause });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  }
  if (intercepted) throw new ApiFailure(INTERCEPTED);
  if (isSuccess(answer.status)) return answer;
  throw new ApiFailure(`The VarNelo server refused the request (status ${answer.status}).`, {
    ...answer,
    headers: answerHeaders,
  });
};
