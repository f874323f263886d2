import type { Accounts } from '../accounts/accounts';
import { createReadyAccount } from '../accounts/readyAccount';
import type { SignIns } from '../accounts/signIns';

const EMAIL_DOMAIN = 'guests.varnelo.example';

/** Everybody who joins has an account. The same name is the same person, whom a host may have sent away. */
export const signInGuest = async (accounts: Accounts, signIns: SignIns, name: string): Promise<string> => {
  const email = `${Buffer.from(name).toString('hex')}@${EMAIL_DOMAIN}`;
  const account =
    accounts.findBy('email', email) ?? (await createReadyAccount(accounts, { email, fullName: name })).account;
  return signIns.start(account).accessToken;
};
