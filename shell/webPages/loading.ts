/** What the browser says of a document that a page is about to show: before it is asked for, and when the answer came. */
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
 * Why a page may not go there. `hasPage`: it shows something already, which is better on air than the words in which a
 * server says that there is nothing. Some pages come with such a status, so a first one is shown all the same.
 */
export const refusalOf = (
  { request, responseStatusCode: status = 0, responseErrorReason: error }: PausedDocument,
  hasPage: boolean,
): string | undefined => {
  if (!isSecure(request.url)) return 'it leads to an address without https';
  if (error) return REASONS[error] ?? 'the server could not be reached';
  return status >= (hasPage ? 400 : 500) ? `the server answered ${status}` : undefined;
};
