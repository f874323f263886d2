import type { ClientMetadata } from '../../bridge/app/app';
import type { ServerAddresses } from '../config/serverAddresses';
import { ApiFailure, isMissingOrInvalidVarNeloKey, normalizeAxiosError, statusOf } from './failures';
import { type ApiAnswer, type ApiOptions, joinAddress, request } from './http';
import { createServerKey, type ServerKey } from './serverKey';

const KEY_PATH = 'auth/get-varnelo-key';
const SHORT_MS = 20_000;
const LONG_MS = 30_000;

export type UserApiOptions = ApiOptions & {
  token?: string;
  /** For calls that need no server key. */
  skipVarNeloKey?: boolean;
  /** When the server refuses its key, a new one is fetched and the call is repeated once. */
  retryOnKeyRefresh?: boolean;
  /** Replace the standard headers of the same name. */
  headers?: Record<string, string>;
  /** The operator is waiting, so the timeout is 20 seconds instead of 30. */
  isWaitedFor?: boolean;
  timeoutMs?: number;
};

/** How a program identifies itself to the servers. */
export type Introduction = {
  metadata: ClientMetadata;
  /** Additional headers. Servers accept them from the desktop program, but not from a page. */
  headersFor: (server: 'user' | 'media' | 'relay') => Record<string, string>;
};

/** Without its status, which would look like a decision about the request that needs the key. */
const withoutStatus = (failure: unknown): never => {
  throw new ApiFailure(normalizeAxiosError(failure), { cause: failure });
};

type Given = {
  urls: ServerAddresses;
  env: NodeJS.ProcessEnv;
  introduction: Introduction;
  /** For a host that runs in a page. Its last requests must outlive the page. */
  isPageGone?: () => boolean;
};

/** All requests to the servers go through here. Callers never build addresses or headers themselves. */
export const createServerClients = ({ urls, env, introduction, isPageGone = () => false }: Given) => {
  const userTimeoutMs = Number(env.VARNELO_USER_API_TIMEOUT);
  const mediaTimeoutMs = Number(env.VARNELO_MEDIA_API_TIMEOUT);

  const ask = (address: string, given: Parameters<typeof request>[1]) =>
    request(address, { ...given, outlivesPage: isPageGone() });

  const commonHeaders = (token?: string) => ({
    Accept: 'application/json',
    'Content-Type': 'application/json',
    'X-App-Version': urls.SERVER_COMPAT_APP_VERSION,
    ...(token && { Authorization: `Bearer ${token}` }),
  });
  const getUserApiHeaders = (token?: string, key?: string): Record<string, string> => ({
    ...commonHeaders(token),
    ...introduction.headersFor('user'),
    ...(key && { 'x-varnelo-key': key }),
  });
  const getOAuthRelayApiHeaders = (key?: string): Record<string, string> => ({
    ...commonHeaders(),
    ...introduction.headersFor('relay'),
    'X-App-Version': urls.OAUTH_RELAY_COMPAT_APP_VERSION,
    ...(key && { 'x-varnelo-key': key }),
  });
  const getMediaApiHeaders = (token?: string): Record<string, string> => ({
    ...commonHeaders(token),
    ...introduction.headersFor('media'),
  });

  const keyFrom = (base: string, headers: () => Record<string, string>, emptyMessage: string): ServerKey =>
    createServerKey(async () => {
      const given = { headers: new Headers(headers()), timeoutMs: userTimeoutMs || SHORT_MS };
      return (await ask(joinAddress(base, KEY_PATH), given).catch(withoutStatus)).data;
    }, emptyMessage);
  const getAndCacheVarNeloKey = keyFrom(
    urls.serverUrlUser,
    getUserApiHeaders,
    'auth/get-varnelo-key returned an empty key.',
  );
  const getAndCacheOAuthRelayVarNeloKey = keyFrom(
    urls.oauthRelayServerUrl,
    getOAuthRelayApiHeaders,
    'OAuth relay returned an empty VarNelo key.',
  );

  /** Calls the user API. Throws when the server refuses or does not answer. */
  const userAxios = async (path: string, given: UserApiOptions = {}): Promise<ApiAnswer> => {
    const { token, skipVarNeloKey, retryOnKeyRefresh = true, headers: extra = {}, isWaitedFor, ...options } = given;
    const timeoutMs = options.timeoutMs ?? (userTimeoutMs || (isWaitedFor ? SHORT_MS : LONG_MS));
    if (!urls.serverUrlUser)
      throw new ApiFailure(
        'The VarNelo user server is not configured: sign-in, platform accounts and destinations need it.',
      );
    const send = (key?: string) => {
      const headers = new Headers(getUserApiHeaders(token, key));
      for (const [name, value] of Object.entries(extra)) headers.set(name, value);
      return ask(joinAddress(urls.serverUrlUser, path, options.params), { ...options, headers, timeoutMs });
    };
    if (skipVarNeloKey || path === KEY_PATH) return send();
    const key = await getAndCacheVarNeloKey();
    try {
      return await send(key);
    } catch (failure) {
      if (!retryOnKeyRefresh || !isMissingOrInvalidVarNeloKey(failure)) throw failure;
      return send(await getAndCacheVarNeloKey({ force: true }));
    }
  };

  /**
   * Like `userAxios`, but never throws: a refusal is an answer. Status 0 means that no answer came, and the message
   * says why.
   */
  const userApiStatus = (path: string, options?: UserApiOptions): Promise<ApiAnswer> =>
    userAxios(path, options).catch((failure) => {
      const status = statusOf(failure);
      return { status, data: status === 0 ? { message: normalizeAxiosError(failure) } : failure.data };
    });

  const oauthRelayApiStatus = async (
    path: string,
    { retryOnKeyRefresh = true, ...options }: ApiOptions & { retryOnKeyRefresh?: boolean } = {},
  ): Promise<ApiAnswer> => {
    if (!urls.oauthRelayServerUrl)
      return { status: 0, data: { message: 'The secure VarNelo OAuth relay is not configured.' } };
    const send = async (force: boolean) =>
      ask(joinAddress(urls.oauthRelayServerUrl, path, options.params), {
        ...options,
        headers: new Headers(getOAuthRelayApiHeaders(await getAndCacheOAuthRelayVarNeloKey({ force }))),
        timeoutMs: userTimeoutMs || LONG_MS,
      });
    const answered = (failure: unknown): ApiAnswer => ({
      status: statusOf(failure),
      data: (failure instanceof ApiFailure && failure.data) || {
        message: normalizeAxiosError(failure, 'The OAuth relay is unavailable.'),
      },
    });
    return send(false).catch((failure) =>
      retryOnKeyRefresh && isMissingOrInvalidVarNeloKey(failure) ? send(true).catch(answered) : answered(failure),
    );
  };

  /** Calls the media API. This server never gets the server key, and no call is repeated. */
  const mediaAxios = async (
    path: string,
    { token, timeoutMs, ...options }: ApiOptions & { token?: string; timeoutMs?: number } = {},
  ): Promise<ApiAnswer> => {
    if (!urls.serverUrlMedia) throw new ApiFailure('The VarNelo media server is not configured.');
    return ask(joinAddress(urls.serverUrlMedia, path, options.params), {
      ...options,
      headers: new Headers(getMediaApiHeaders(token)),
      timeoutMs: timeoutMs ?? (mediaTimeoutMs || LONG_MS),
    });
  };

  return {
    userAxios,
    userApiStatus,
    mediaAxios,
    oauthRelayApiStatus,
    getAndCacheVarNeloKey,
    getAndCacheOAuthRelayVarNeloKey,
    getDesktopClientMetadata: () => introduction.metadata,
    userApiBaseUrl: () => urls.serverUrlUser,
    mediaApiBaseUrl: () => urls.serverUrlMedia,
  };
};
export type ServerClients = ReturnType<typeof createServerClients>;
