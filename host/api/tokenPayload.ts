import { type Fields, isRecord } from '../../bridge/reading';

/** What an access token says. Its signature is the service's business, which checks it on every call. */
export const decodeJwtPayload = (token: string): Fields | undefined => {
  try {
    const payload: unknown = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8'));
    return isRecord(payload) ? payload : undefined;
  } catch {
    return undefined;
  }
};
