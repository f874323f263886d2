/*
 * Registers the platform requests of the bridge: the account list, connecting, logging out and the
 * Telegram login. All of them share one set of services.
 */
import type { AccountSession } from '../auth/accountSession';
import type { Shared } from '../shared';
import { registerConnectedAccounts } from './connectedAccountHandlers';
import { createPlatformConnection } from './platformConnection';
import { createPlatformLogout } from './platformLogout';
import { registerTelegramLoginHandlers } from './telegramHandlers';

type Given = Pick<Shared, 'bridge' | 'clients' | 'browser' | 'tellPage' | 'diagnose'> & {
  account: Pick<AccountSession, 'tokenFromPayload'>;
};

export const registerPlatformHandlers = (given: Given): void => {
  const { bridge, clients, browser, diagnose, tellPage: log } = given;
  const { tokenFromPayload } = given.account;
  // Has to come first: it returns the function that connecting and logging out use to read the
  // list again.
  const fetchAccounts = registerConnectedAccounts(given);
  // One object serves all three registrations, and each takes what it needs. `tellPage` goes by
  // the name `log` there.
  const services = { bridge, clients, browser, diagnose, tokenFromPayload, fetchAccounts, log };
  bridge.answer('platforms', 'connect', createPlatformConnection(services));
  bridge.answer('platforms', 'logout', createPlatformLogout(services));
  registerTelegramLoginHandlers(services);
};
