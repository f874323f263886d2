import { type Fields, isRecord } from '../../bridge/reading';

/** The contents of an access token. The service checks its signature with every call, so this does not. */
export const decodeJwtPayload = (token: string): Fields | undefined => {
  try {
    const encoded = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/');
    const bytes = Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0));
    const payload: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return isRecord(payload) ? payload : undefined;
  } catch {
    return undefined;
  }
};
