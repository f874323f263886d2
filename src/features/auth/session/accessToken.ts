/*
 * Reads the payload of an access token and sorts the token by the time it has left. The other
 * functions build on the one payload reader, which answers null instead of throwing, so a missing
 * or damaged token needs no special care from callers. The caller supplies the current time.
 */
import { isRecord } from '../../../../bridge/reading';

export type TokenPayload = Record<string, unknown>;
export type TokenClass = 'invalid' | 'no-exp' | 'expired' | 'near-expiry' | 'valid';

export type ExpiryThresholds = { nearExpiryMs: number; clockSkewMs: number };
const THRESHOLDS: ExpiryThresholds = { nearExpiryMs: 120_000, clockSkewMs: 30_000 };

/** Reads an access token without checking its signature; the service does that. */
export const readJwtPayload = (token: string | null | undefined): TokenPayload | null => {
  // A JWT has three parts separated by dots, and the middle one is the payload.
  const encoded = token?.split('.')[1];
  if (!encoded) return null;
  try {
    // JWTs use the URL variant of Base64, whose `-` and `_` are unknown to `atob`.
    const characters = atob(encoded.replaceAll('-', '+').replaceAll('_', '/'));
    // `atob` gives one character per byte, so text beyond ASCII must still be decoded as UTF-8.
    // `fatal` makes broken bytes throw, which ends in null.
    const bytes = Uint8Array.from(characters, (character) => character.charCodeAt(0));
    const payload: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    return isRecord(payload) ? payload : null;
  } catch {
    return null;
  }
};

export const decodeRawJwtUser = (token: string | null | undefined): Record<string, unknown> | null => {
  const user = readJwtPayload(token)?.user;
  return isRecord(user) ? user : null;
};

export const accessTokenExpiryMs = (token: string | null | undefined): number | null => {
  // `exp` counts seconds. A missing one becomes NaN and is answered with null below, as are zero
  // and negative values.
  const expiryMs = Number(readJwtPayload(token)?.exp) * 1000;
  return Number.isFinite(expiryMs) && expiryMs > 0 ? expiryMs : null;
};

export const classifyAccessToken = (
  token: string | null | undefined,
  now: number,
  thresholds: Partial<ExpiryThresholds> = {},
): TokenClass => {
  const { nearExpiryMs, clockSkewMs } = { ...THRESHOLDS, ...thresholds };
  if (!readJwtPayload(token)) return 'invalid';
  const expiryMs = accessTokenExpiryMs(token);
  if (expiryMs === null) return 'no-exp';
  const remainingMs = expiryMs - now;
  // With the defaults, 30,000 ms left is already expired, 30,001 to 120,000 is near expiry, and
  // 120,001 is valid.
  if (remainingMs <= clockSkewMs) return 'expired';
  return remainingMs <= nearExpiryMs ? 'near-expiry' : 'valid';
};
