import { Refusal } from '../http/refusal';
import type { Call } from '../http/routes';
import type { Account, Accounts } from './accounts';
import { createReadyAccount } from './readyAccount';
import type { SignIns } from './signIns';

/** Registration never sets this method, so nobody who signs up becomes the team. */
const AUTH_METHOD = 'team';

/** Anybody who can read the data folder may speak for the team. */
export const signInTeam = async (accounts: Accounts, signIns: SignIns): Promise<string> => {
  const isTeam = ({ authMethod }: Account) => authMethod === AUTH_METHOD;
  const create = () => createReadyAccount(accounts, { fullName: 'VarNelo team', authMethod: AUTH_METHOD });
  const account = accounts.all().find(isTeam) ?? (await create()).account;
  return signIns.start(account).accessToken;
};

export const signedInTeam = (signIns: SignIns, call: Call): Account => {
  const { account } = signIns.signedIn(call);
  if (account.authMethod !== AUTH_METHOD) throw new Refusal(403, 'Only the VarNelo team may do this.');
  return account;
};
