import { Refusal } from '../http/refusal';
import type { Call } from '../http/routes';
import type { Account, Accounts } from './accounts';
import { createReadyAccount } from './readyAccount';
import type { SignIns } from './signIns';

/** Registration never sets this method, so nobody who signs up becomes the team. */
const AUTH_METHOD = 'team';

export const isTeam = ({ authMethod }: Account): boolean => authMethod === AUTH_METHOD;

/** Anybody who can read the data folder may speak for the team. */
export const signInTeam = async (accounts: Accounts, signIns: SignIns): Promise<string> => {
  const create = () => createReadyAccount(accounts, { fullName: 'VarNelo team', authMethod: AUTH_METHOD });
  const account = accounts.all().find(isTeam) ?? (await create()).account;
  return signIns.start(account).accessToken;
};

export const signedInTeam = (signIns: SignIns, call: Call): Account => {
  const { account } = signIns.signedIn(call);
  if (!isTeam(account)) throw new Refusal(403, 'Only the VarNelo team may do this.');
  return account;
};
