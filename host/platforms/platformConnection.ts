/*
 * Connects a streaming account by sending the operator through the provider's pages in the browser
 * and handing the resulting proof to the service. A request is checked first, then `connect` runs
 * inside the browser slot and calls `grant` for one page after another, passing the connection id
 * along. Afterwards the account list is fetched to see whether the account has arrived. Failures
 * during the connection become a result instead of an exception, and a cancelled login is kept
 * apart from an error.
 */
import type { PlatformConnectRequest, PlatformConnectResult } from '../../bridge/broadcast/platforms';
import { fieldsOf, trimmedText } from '../../bridge/reading';
import { normalizeAxiosError, statusOf } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import { isCancelledLogin } from '../oauth/browserSlot';
import type { ProviderFlow } from '../oauth/providerFlow';
import { oauthClientIds, type ProviderKey } from '../oauth/providers';
import type { FetchedAccounts } from './accountFetcher';
import { normalizePlatformKey, normalizePlatformName } from './platformKeys';

/** The provider's pages on which the operator has to agree, in order. */
const GRANTS = new Map<string, readonly ProviderKey[]>([
  ['youtube', ['youtube']],
  ['facebook', ['facebook']],
  ['twitch', ['twitch']],
  ['kick', ['kick']],
  ['instagram', ['instagram']],
  ['tiktok', ['tiktok']],
  ['linkedin', ['linkedin-live', 'linkedin-social']],
]);

/**
 * Used both when the list cannot be read and when it lacks the platform. In either case the
 * connection itself went through.
 */
const NOT_LISTED = 'Connection completed. Press Refresh destinations if the account is not visible yet.';
const failed = (message: string): PlatformConnectResult => ({ ok: false, status: 'error', message });

type Given = {
  clients: Pick<ServerClients, 'userAxios'>;
  browser: ProviderFlow;
  tokenFromPayload: (payload: { token?: string }) => string;
  fetchAccounts: (token: string, options: { requiredPlatform: string }) => Promise<FetchedAccounts>;
  diagnose: (line: string, details: Record<string, unknown>) => void;
};

/**
 * What stays the same across all pages of one connection. The `token` is the one from the start,
 * and `grant` prefers a newer one.
 */
type Connection = { key: string; token: string; signal: AbortSignal };

/** Connects an account at a streaming platform. Its passwords, codes and tokens never reach this computer. */
export const createPlatformConnection = ({ clients, browser, tokenFromPayload, fetchAccounts, diagnose }: Given) => {
  /** Opens one page of the provider, and passes the result to the service. Returns the id of the connection. */
  const grant = async (provider: ProviderKey, connection: Connection, baseConnectionId: string) => {
    const { key, signal } = connection;
    const proof = await browser.agreeToConnect({ provider, baseConnectionId, ...connection });
    // The attempt may have been aborted while the page was open. Nothing must be sent to the
    // service then.
    signal.throwIfAborted();
    // The operator may have taken minutes, and the token may have been renewed meanwhile.
    const token = tokenFromPayload({}) || connection.token;
    // `baseConnectionId` is left out on the first page, where it is empty. On a later page it
    // tells the service which connection to extend.
    const { data } = await clients.userAxios('auth/studio-connect-platform', {
      method: 'POST',
      token,
      signal,
      body: {
        platform: normalizePlatformName(key),
        userToken: token,
        socialApproach: provider === 'linkedin-social',
        ...proof,
        ...(baseConnectionId && { baseConnectionId }),
      },
    });
    const answer = fieldsOf(data);
    // The id may stand at the top level or under `data`. If it is in neither place the result is
    // empty, and the next page starts without a base.
    return trimmedText(answer.connectionId) || trimmedText(fieldsOf(answer.data).connectionId);
  };

  const connect = async (grants: readonly ProviderKey[], connection: Connection): Promise<PlatformConnectResult> => {
    const { key, token, signal } = connection;
    // Also records whether a page has succeeded: while it is empty, a cancelled page ends the
    // whole attempt.
    let connectionId = '';
    for (const provider of grants) {
      try {
        // If `grant` throws, the assignment doesn't happen and the id of the previous page is
        // kept. The check below and the next page depend on that.
        connectionId = await grant(provider, connection, connectionId);
      } catch (failure) {
        // The first page has already connected the account. The second one only adds permissions.
        if (!connectionId || signal.aborted || !isCancelledLogin(failure)) throw failure;
      }
      // Needed after a page that succeeded too, because an abort can arrive while the service is
      // answering. It keeps the next page from opening.
      signal.throwIfAborted();
    }
    // The service has the connection by now, even if the list cannot be read.
    const fetched = await fetchAccounts(token, { requiredPlatform: key }).catch(() => undefined);
    if (!fetched) return { ok: true, status: 'pending', message: NOT_LISTED };
    const { accounts } = fetched;
    // Looks for the requested platform, since other accounts in the list say nothing about this
    // connection.
    return accounts.some(({ platform }) => platform === key)
      ? { ok: true, status: 'connected', accounts, message: 'Connected.' }
      : { ok: true, status: 'pending', accounts, message: NOT_LISTED };
  };

  // The checks come before the slot is taken, so a request that cannot succeed never opens a page.
  return async (request: PlatformConnectRequest): Promise<PlatformConnectResult> => {
    const token = tokenFromPayload(request);
    const key = normalizePlatformKey(request.platform);
    const name = normalizePlatformName(key);
    if (!token) return failed('User token is missing. Please sign in again.');
    const grants = GRANTS.get(key);
    if (!grants)
      return failed(`${name} does not support account OAuth in this desktop build. Use RTMP details where relevant.`);
    // Kick needs a client id from the environment. Checking it here gives the operator a clear
    // message instead of a failure in the browser.
    if (key === 'kick' && !oauthClientIds(browser.env).kick)
      return failed('Kick is not configured in this build. VARNELO_KICK_CLIENT_ID is missing.');
    try {
      return await browser.slot.hold((signal) => connect(grants, { key, token, signal }));
    } catch (failure) {
      // Closing or cancelling the login is a choice, so it gets its own status, without an error
      // message or a diagnostic line.
      if (isCancelledLogin(failure)) return { ok: false, status: 'cancelled', cancelled: true };
      const message = normalizeAxiosError(failure, 'Connection went wrong, Please try again');
      // Only the platform and the HTTP status are written down, not the failure itself or the
      // token.
      diagnose('[VarNelo Desktop] platforms:connect failed', { key, name, status: statusOf(failure) });
      return failed(message);
    }
  };
};
