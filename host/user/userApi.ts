import type { Failure } from '../../bridge/declaration';
import { type Fields, fieldsOf, isRecord } from '../../bridge/reading';
import { isMissingOrInvalidVarNeloKey, normalizeAxiosError, statusOf, unreadableAnswer } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import type { AccountSession } from '../auth/accountSession';
import type { Shared } from '../shared';

/** The parts that the handlers for an account's records need. */
export type UserRecords = Pick<Shared, 'bridge'> & {
  clients: Pick<ServerClients, 'userAxios'>;
  account: Pick<AccountSession, 'tokenFromPayload'>;
};

export const signInAgain: Failure = { ok: false, message: 'User token is missing. Please sign in again.' };

type Asked = {
  path: string;
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  token: string;
  body?: unknown;
  fallback: string;
  /** The service may answer with nothing if there is no record. */
  mayBeMissing?: boolean;
};

/** Returns the fields of the answer, or a failure with the server's own message. */
export const askUserApi = async (
  clients: UserRecords['clients'],
  { path, fallback, mayBeMissing = false, ...options }: Asked,
): Promise<{ ok: true; fields: Fields } | Failure> => {
  try {
    const { data } = await clients.userAxios(path, options);
    const isMissing = mayBeMissing && (data === '' || data === null);
    // Taken for an empty record, it would make the page replace what the service has.
    if (options.method === 'GET' && !isRecord(data) && !isMissing) throw unreadableAnswer();
    return { ok: true, fields: fieldsOf(data) };
  } catch (failure) {
    const status = statusOf(failure);
    const authInvalid = status === 401 || status === 403 || isMissingOrInvalidVarNeloKey(failure);
    return { ok: false, status, authInvalid, message: normalizeAxiosError(failure, fallback) };
  }
};
