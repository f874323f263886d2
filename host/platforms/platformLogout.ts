/*
 * Disconnects an account at the service and then reads the account list again to check the result.
 * The list is requested only after the deletion has succeeded, otherwise it could still show the
 * old state. Failures are returned as an answer with a message and not thrown.
 */
import type {
  ConnectedPlatformAccount,
  PlatformLogoutAnswer,
  PlatformLogoutRequest,
} from '../../bridge/broadcast/platforms';
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { normalizeAxiosError } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import { normalizePlatformKey, normalizePlatformName } from './platformKeys';

type Given = {
  clients: Pick<ServerClients, 'userAxios'>;
  tokenFromPayload: (payload: { token?: string }) => string;
  fetchAccounts: (token: string) => Promise<{ accounts: ConnectedPlatformAccount[] }>;
  log: (line: string) => void;
};

/** Disconnects an account, and reports success only when it has disappeared from the list. */
export const createPlatformLogout =
  ({ clients, tokenFromPayload, fetchAccounts, log }: Given) =>
  async (request: PlatformLogoutRequest): Promise<PlatformLogoutAnswer> => {
    const token = tokenFromPayload(request);
    const accountId = textOf(request.accountId).trim();
    const key = normalizePlatformKey(request.platform);
    // Two forms of the platform are needed: for 'google' the service is sent the name 'YouTube',
    // while the accounts in the list are compared with the key `youtube`.
    const platform = normalizePlatformName(request.platform);
    try {
      const params = { accountId, platformName: platform, userId: textOf(request.userId) };
      // If this fails, the `catch` below answers without a list, so the page has no reason to
      // change its accounts.
      const { data } = await clients.userAxios('users/platform-logout', { method: 'DELETE', token, params });
      // Without a list, the page removes only this account. With an empty list, it would remove all.
      const accounts = await fetchAccounts(token).then(
        (fetched) => fetched.accounts,
        () => undefined,
      );
      // Undefined if the list could not be read. The service's own answer then decides.
      const isStillThere = accounts?.some(
        (account) => account.platform === key && account.accountId.trim() === accountId,
      );
      // Without an account id there is nothing to look for in the list, so the check is skipped.
      if (accountId && accounts && isStillThere) {
        log(`[platforms] ${platform} disconnect returned success but the account is still connected`);
        const message = `${platform} reported the disconnect as successful, but the account is still connected. Try again, or remove the connection from your ${platform} account settings.`;
        // The fresh list goes along even though the logout failed, so the page can show what is
        // really connected.
        return { ok: false, message, accounts };
      }
      return { ok: true, message: firstText(fieldsOf(data).message) || 'Logged out.', ...(accounts && { accounts }) };
    } catch (failure) {
      return { ok: false, message: normalizeAxiosError(failure, 'Unable to log out at the moment. Please try again') };
    }
  };
