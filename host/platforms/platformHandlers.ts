import type { PlatformAccountsAnswer } from '../../bridge/platforms';
import { isMissingOrInvalidVarNeloKey, normalizeAxiosError, ownStatusOf } from '../api/failures';
import type { AccountSession } from '../auth/accountSession';
import type { Shared } from '../shared';
import { createConnectedPlatformAccountFetcher } from './accountFetcher';
import { normalizeAccounts } from './connectedAccounts';
import { createPlatformConnection } from './platformConnection';
import { normalizePlatformKey } from './platformKeys';
import { createPlatformLogout } from './platformLogout';
import { registerTelegramLoginHandlers } from './telegramHandlers';

type Given = Pick<Shared, 'bridge' | 'clients' | 'browser' | 'tellPage' | 'diagnose'> & {
  account: Pick<AccountSession, 'tokenFromPayload'>;
};

export const registerPlatformHandlers = (given: Given): void => {
  const { bridge, clients, browser, diagnose, tellPage: log } = given;
  const { tokenFromPayload } = given.account;
  const fetchConnectedPlatformAccounts = createConnectedPlatformAccountFetcher({
    userAxios: clients.userAxios,
    normalizeAccounts,
    normalizePlatformKey,
    logAttempts: (entries) => log(`[platforms] account endpoint attempts: ${entries.join(' | ')}`),
  });

  const fetchAccounts = fetchConnectedPlatformAccounts;
  const services = { bridge, clients, browser, diagnose, tokenFromPayload, fetchAccounts, log };
  bridge.answer('platforms', 'connect', createPlatformConnection(services));
  bridge.answer('platforms', 'logout', createPlatformLogout(services));
  registerTelegramLoginHandlers(services);

  bridge.answer('platforms', 'getAccounts', async (request): Promise<PlatformAccountsAnswer> => {
    log('[platforms] fetching connected platform accounts');
    try {
      const { accounts, endpoint } = await fetchConnectedPlatformAccounts(tokenFromPayload(request), {
        refreshCredentials: request.refreshCredentials === true,
      });
      log(`[platforms] loaded ${accounts.length} connected accounts from ${endpoint}`);
      log('[platforms] synced platform destination images');
      for (const { platform, pictureURL, destinations } of accounts)
        for (const destination of destinations)
          if (!pictureURL && !destination.pictureURL)
            log(`[platforms] image missing for ${platform}/${destination.destinationId}`);
      return { ok: true, accounts };
    } catch (failure) {
      const message = normalizeAxiosError(failure, 'Unable to load connected platform accounts.');
      log(`[platforms] ${message}`);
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
};
