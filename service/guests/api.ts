import { asFields, asText, type Fields } from '../http/fields';

/** What the service has answered in place of what was asked for. */
export class RefusedCall extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Calls the user API as any program does that an account has signed in to. */
export const createApi = (address: string, accessToken: string, onRestarted: () => void) => {
  let key = '';

  const ask = async (method: string, path: string, body?: object): Promise<{ status: number; body: Fields }> => {
    const response = await fetch(`${address}/${path}`, {
      method,
      headers: {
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
    // Each start of the service makes a new key.
    if (answer.status === 511) {
      if (key) onRestarted();
      key = asText((await ask('GET', 'auth/get-varnelo-key')).body.key);
      answer = await ask(method, path, body);
    }
    if (answer.status >= 400) throw new RefusedCall(answer.status, asText(answer.body.message));
    return answer.body;
  };
};
