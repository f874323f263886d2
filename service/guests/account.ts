import type { Account, Accounts } from '../accounts/accounts';
import { createReadyAccount } from '../accounts/readyAccount';
import type { SignIns } from '../accounts/signIns';

const EMAIL_DOMAIN = 'guests.varnelo.example';

export const isGuest = ({ email }: Account): boolean => email.endsWith(`@${EMAIL_DOMAIN}`);

/** Every guest has an account. The same name is the same person, whom a host may have removed. */
export const signInGuest = async (accounts: Accounts, signIns: SignIns, name: string): Promise<string> => {
  const email = `${Buffer.from(name).toString('hex')}@${EMAIL_DOMAIN}`;
  const find = () => accounts.findBy('email', email);
  // Two guests of this name may join at the same moment.
  const create = () => createReadyAccount(accounts, { email, fullName: name }).catch(() => {});
  const account = find() ?? (await create())?.account ?? find();
  if (!account) throw new Error('There is no account for this guest.');
  return signIns.start(account).accessToken;
};
