import type { Failure } from '../../bridge/declaration';

/** What the handlers of the account's records need of the user API's client. */
export type UserApi = {
  /** The token of a request, else that of the host's own session; empty when there is neither. */
  tokenFromPayload: (payload: unknown) => string;
  userAxiosResponse: (
    path: string,
    options: { method?: string; token?: string; body?: unknown },
  ) => Promise<{ data: unknown; status: number }>;
  normalizeAxiosError: (failure: unknown, fallback: string) => string;
  isMissingOrInvalidVarNeloKey: (failure: unknown) => boolean;
};

type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});

export const signInAgain: Failure = { ok: false, message: 'User token is missing. Please log in again.' };

type Asked = { path: string; method: 'GET' | 'PUT'; token: string; body?: unknown; fallback: string };

/** The answer's fields, or a failure in the server's own words. */
export const askUserApi = async (
  api: UserApi,
  { path, fallback, ...options }: Asked,
): Promise<{ ok: true; fields: Fields } | Failure> => {
  try {
    const { data } = await api.userAxiosResponse(path, options);
    return { ok: true, fields: recordOf(data) };
  } catch (failure) {
    const status = Number(recordOf(failure).status) || 0;
    const authInvalid = status === 401 || status === 403 || api.isMissingOrInvalidVarNeloKey(failure);
    return { ok: false, status, authInvalid, message: api.normalizeAxiosError(failure, fallback) };
  }
};
