/*
 * Sends JSON requests with an access token and returns the body of the answer, or throws a
 * `RefusedCall` for a status from 400. The service's key is fetched when an answer has status 511,
 * kept for later calls, and the request is then sent once more. A broken connection or the limit
 * of five seconds rejects with fetch's own error instead.
 */
import { asFields, asText, type Fields } from '../http/fields';
import { OWN_PROGRAM } from '../http/origins';

/** An error that the service answered. */
export class RefusedCall extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Calls the user API with an account's access token. */
export const createApi = (address: string, accessToken: string, onRestarted: () => void) => {
  // Empty until the first 511, which tells the first fetch of a key from a restart.
  let key = '';

  const ask = async (method: string, path: string, body?: object): Promise<{ status: number; body: Fields }> => {
    const response = await fetch(`${address}/${path}`, {
      method,
      headers: {
        ...OWN_PROGRAM,
        'x-app-version': '3.0.0',
        'x-varnelo-key': key,
        authorization: `Bearer ${accessToken}`,
        ...(body && { 'content-type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(5000),
    });
    return { status: response.status, body: asFields(await response.json()) };
  };

  return async (method: string, path: string, body?: object): Promise<Fields> => {
    let answer = await ask(method, path, body);
    // Each start of the service creates a new key.
    if (answer.status === 511) {
      if (key) onRestarted();
      key = asText((await ask('GET', 'auth/get-varnelo-key')).body.key);
      // A second 511 is not tried again: it ends as a `RefusedCall`.
      answer = await ask(method, path, body);
    }
    if (answer.status >= 400) throw new RefusedCall(answer.status, asText(answer.body.message));
    return answer.body;
  };
};
