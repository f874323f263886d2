/*
 * Fetches the connected accounts from the user API and falls back to older endpoints where the
 * authoritative one does not exist. Only status 404 or 405 opens the fallback; any other failure
 * of the first request goes to the caller. The older endpoints are then asked one after the other
 * until one returns accounts that include the required platform. Failing that, the answer with the
 * most accounts is used. The attempts are gathered along the way as short texts for the log.
 */
import type { ConnectedPlatformAccount } from '../../bridge/broadcast/platforms';
import { isRecord } from '../../bridge/reading';
import { statusOf, unreadableAnswer } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import { holdsAccountList } from './accountCandidates';

/** The first endpoint is authoritative. The others provided the same data before it existed. */
const [AUTHORITATIVE, ...COMPATIBILITY] = [
  'users/user-accounts',
  'users/platform-accounts',
  'users/connected-accounts',
  'users/accounts',
  'users/me',
  'users/profile',
  'user-accounts',
  'platform-accounts',
  'connected-accounts',
  'auth/user-accounts',
  'me',
] as const;
/**
 * The older endpoints are asked in sequence, so waiting adds up: ten that stay silent take about
 * 25 seconds at this limit.
 */
const COMPATIBILITY_ENDPOINT_TIMEOUT_MS = 2500;

type Services = {
  userAxios: ServerClients['userAxios'];
  normalizeAccounts: (data: unknown) => ConnectedPlatformAccount[];
  normalizePlatformKey: (value: unknown) => string;
  logAttempts: (entries: string[]) => void;
};
type Options = { requiredPlatform?: string; refreshCredentials?: boolean };
export type FetchedAccounts = {
  endpoint: string;
  accounts: ConnectedPlatformAccount[];
  raw: unknown;
  hasRequiredPlatform?: boolean;
};

const reasonOf = (failure: unknown): string => {
  const { code, message } = failure as { code?: unknown; message?: unknown };
  return String(statusOf(failure) || code || message || 'unknown');
};
/**
 * Describes the shape of an answer for the log. It contains at most twelve field names and no
 * values.
 */
const keysOf = (data: unknown): string => {
  if (!isRecord(data)) return ` keys=${Array.isArray(data) ? 'array' : typeof data}`;
  const keys = Object.keys(data).slice(0, 12);
  return keys.length > 0 ? ` keys=${keys.join(',')}` : '';
};

/** Reads the connected accounts of the signed-in user. */
export const createConnectedPlatformAccountFetcher = (services: Services) => {
  const { userAxios, normalizeAccounts, normalizePlatformKey, logAttempts } = services;

  return async (
    token: string,
    { requiredPlatform = '', refreshCredentials = false }: Options = {},
  ): Promise<FetchedAccounts> => {
    const required = normalizePlatformKey(requiredPlatform);
    // Without a required platform, every list passes, even an empty one.
    const hasRequired = (accounts: ConnectedPlatformAccount[]) =>
      !required || accounts.some(({ platform }) => platform === required);
    const attempts: string[] = [];
    let lastFailure: unknown;

    try {
      const params = refreshCredentials ? { refreshCredentials: true } : undefined;
      const { data: raw } = await userAxios(AUTHORITATIVE, { token, params, isWaitedFor: true });
      const accounts = normalizeAccounts(raw);
      // No accounts is a valid result if the answer holds a list. Otherwise the error thrown here
      // goes through the catch below like a failed request.
      if (accounts.length === 0 && !holdsAccountList(raw)) throw unreadableAnswer();
      logAttempts([`${AUTHORITATIVE}:ok:${accounts.length}`]);
      return { endpoint: AUTHORITATIVE, accounts, raw, hasRequiredPlatform: hasRequired(accounts) };
    } catch (failure) {
      attempts.push(`${AUTHORITATIVE}:error:${reasonOf(failure)}`);
      if (![404, 405].includes(statusOf(failure))) {
        logAttempts(attempts);
        throw failure;
      }
      lastFailure = failure;
    }

    let best: FetchedAccounts | undefined;
    for (const endpoint of COMPATIBILITY) {
      try {
        const { data: raw } = await userAxios(endpoint, { token, timeoutMs: COMPATIBILITY_ENDPOINT_TIMEOUT_MS });
        const accounts = normalizeAccounts(raw);
        attempts.push(`${endpoint}:ok:${accounts.length}${keysOf(raw)}`);
        if (accounts.length > 0 && hasRequired(accounts)) return { endpoint, accounts, raw, hasRequiredPlatform: true };
        // Reached when the answer has no accounts or lacks the required platform. Only a larger
        // number replaces the best one, so with 0, 2 and 2 accounts the second endpoint is kept.
        if (raw && (!best || accounts.length > best.accounts.length)) best = { endpoint, accounts, raw };
      } catch (failure) {
        // A refused sign-in ends the search at once. Other failures, such as a timeout, only lead
        // to the next endpoint.
        if ([401, 403].includes(statusOf(failure))) throw failure;
        attempts.push(`${endpoint}:error:${reasonOf(failure)}`);
        lastFailure = failure;
      }
    }
    logAttempts(attempts);
    // An incomplete answer is preferred to an error. It carries no hasRequiredPlatform, so callers
    // must not expect a boolean there.
    if (best) return best;
    throw lastFailure;
  };
};
