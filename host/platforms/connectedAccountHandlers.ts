/*
 * Answers the page's request for connected accounts and reports the progress to the page's log.
 * The fetcher is built once from the user API client and the normalizers, used by the handler and
 * also returned, so that other callers can ask with the same setup. Whatever fails on the way
 * becomes an answer with ok set to false instead of a rejected call.
 */
import type { PlatformAccountsAnswer } from '../../bridge/broadcast/platforms';
import { isMissingOrInvalidVarNeloKey, normalizeAxiosError, ownStatusOf } from '../api/failures';
import type { AccountSession } from '../auth/accountSession';
import type { Shared } from '../shared';
import { createConnectedPlatformAccountFetcher } from './accountFetcher';
import { normalizeAccounts } from './connectedAccounts';
import { normalizePlatformKey } from './platformKeys';

type Given = Pick<Shared, 'bridge' | 'clients' | 'tellPage'> & {
  account: Pick<AccountSession, 'tokenFromPayload'>;
};

/** Lists the accounts of streaming platforms that the user has connected. */
export const registerConnectedAccounts = ({ bridge, clients, account, tellPage: log }: Given) => {
  const { tokenFromPayload } = account;
  const fetchConnectedPlatformAccounts = createConnectedPlatformAccountFetcher({
    userAxios: clients.userAxios,
    normalizeAccounts,
    normalizePlatformKey,
    logAttempts: (entries) => log(`[platforms] account endpoint attempts: ${entries.join(' | ')}`),
  });

  bridge.answer('platforms', 'getAccounts', async (request): Promise<PlatformAccountsAnswer> => {
    log('[platforms] fetching connected platform accounts');
    try {
      // The token is read inside the try block, so a failure there also reaches the page as an
      // ordinary answer.
      const { accounts, endpoint } = await fetchConnectedPlatformAccounts(tokenFromPayload(request), {
        refreshCredentials: request.refreshCredentials === true,
      });
      log(`[platforms] loaded ${accounts.length} connected accounts from ${endpoint}`);
      log('[platforms] synced platform destination images');
      // A picture of the account covers all its destinations. Only those with neither picture are
      // logged.
      for (const { platform, pictureURL, destinations } of accounts)
        for (const destination of destinations)
          if (!pictureURL && !destination.pictureURL)
            log(`[platforms] image missing for ${platform}/${destination.destinationId}`);
      return { ok: true, accounts };
    } catch (failure) {
      const message = normalizeAxiosError(failure, 'Unable to load connected platform accounts.');
      log(`[platforms] ${message}`);
      // The empty list here does not mean that nothing is connected; ok tells the two cases apart.
      // A complaint about the key marks the sign-in as invalid only if the failure has a status
      // above 0.
      return {
        ok: false,
        authInvalid:
          [401, 403].includes(ownStatusOf(failure)) ||
          (ownStatusOf(failure) > 0 && isMissingOrInvalidVarNeloKey(failure)),
        accounts: [],
        message,
      };
    }
  });
  return fetchConnectedPlatformAccounts;
};
