/** A document that the browser has paused, either before it is requested or when its response has arrived. */
export type PausedDocument = {
  requestId: string;
  frameId: string;
  request: { url: string };
  responseStatusCode?: number;
  responseErrorReason?: string;
};

const REASONS: Record<string, string> = {
  NameNotResolved: 'there is no server of that name',
  ConnectionRefused: 'the server is down',
  TimedOut: 'the server does not answer',
  InternetDisconnected: 'this computer is offline',
  Failed: 'the connection is not safe',
};

const isSecure = (address: string): boolean => URL.canParse(address) && new URL(address).protocol === 'https:';

/**
 * Why a page must not load this document; `undefined` when it may. `hasPage`: something is already shown, which is
 * better on air than a server's error page. Some working pages come with an error status, so a first page is accepted
 * with status 4xx.
 */
export const refusalOf = (
  { request, responseStatusCode: status = 0, responseErrorReason: error }: PausedDocument,
  hasPage: boolean,
): string | undefined => {
  if (!isSecure(request.url)) return 'it leads to an address without https';
  if (error) return REASONS[error] ?? 'the server could not be reached';
  return status >= (hasPage ? 400 : 500) ? `the server answered ${status}` : undefined;
};
