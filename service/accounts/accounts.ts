import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { domainToASCII } from 'node:url';
import { createDataFile } from '../data/dataFile';
import { Refusal } from '../http/refusal';
import type { Profile, ProfileField } from './profileRules';
import type { PublicProfile } from './publicProfile';

export type Channel = 'email' | 'sms';

export type Account = Profile & {
  id: string;
  /** "varnelo" for an account with a password of its own, else the provider. */
  authMethod: string;
  passwordHash: string;
  isConfirmed: boolean;
  /** Confirmed by a code or a password that was sent there. Early versions did not save this. */
  isEmailProven?: boolean;
  /** The providers' users who sign in to this account, whatever its address is now. */
  providerUsers?: readonly string[];
  verificationChannel: Channel;
  /** New addresses that are not confirmed yet. The account keeps its present ones until then. */
  phoneNumberToChange: string;
  pendingEmail: string;
  watermarkURL: string;
  displayLogo: boolean;
  publicProfile?: PublicProfile;
};

/** The public half of a key that never leaves its browser. */
export type BrowserKey = { x: string; y: string };

export type SignIn = {
  id: string;
  accountId: string;
  /** Counts the refresh tokens of this sign-in; only the newest is good. */
  generation: number;
  /** The request that produced the newest refresh token. */
  refreshRequestId: string;
  renewedAt: number;
  /** When it was ended, if a show depends on it: it lasts until that show is over, but for a day at most. */
  endsWithShow?: number;
  /** This browser renews the sign-in with its signature, not with a refresh token. */
  browser?: { handle: string; key: BrowserKey };
};

type Content = { signingKey: string; accounts: Record<string, Account>; signIns: Record<string, SignIn> };

export type UniqueField = Extract<ProfileField, 'email' | 'nickname' | 'phoneNumber'>;
const UNIQUE: Record<UniqueField, string> = { email: 'Email', nickname: 'Username', phoneNumber: 'Phone Number' };

/** Says whether the address is known to belong to the account's owner. Anybody can register with any address. */
export const hasProvenEmail = ({ authMethod, isEmailProven, isConfirmed, verificationChannel }: Account): boolean =>
  authMethod !== 'varnelo' || (isEmailProven ?? (isConfirmed && verificationChannel === 'email'));

export const newId = (): string => randomBytes(12).toString('hex');

/** A browser's form writes domains such as "مثال.مصر" in ASCII, a person does not. */
const withAsciiDomain = (email: string): string => {
  const at = email.lastIndexOf('@') + 1;
  return email.slice(0, at) + (domainToASCII(email.slice(at)) || email.slice(at));
};

const EMPTY: Omit<Account, 'id'> = {
  fullName: '',
  nickname: '',
  email: '',
  phoneNumber: '',
  location: '',
  birthday: '',
  category: '',
  authMethod: 'varnelo',
  passwordHash: '',
  isConfirmed: false,
  isEmailProven: false,
  verificationChannel: 'email',
  phoneNumberToChange: '',
  pendingEmail: '',
  watermarkURL: '',
  displayLogo: true,
};

/** The accounts and their sign-ins, in one file. */
export const createAccounts = (dataFolder: string) => {
  const initial = { signingKey: randomBytes(32).toString('hex'), accounts: {}, signIns: {} };
  const file = createDataFile<Content>(join(dataFolder, 'accounts.json'), initial, { flush: true });
  const all = (): Account[] => Object.values(file.read().accounts);
  const find = (id: string): Account | undefined => file.read().accounts[id];
  const findBy = (field: UniqueField, value: string): Account | undefined =>
    value ? all().find((account) => account[field] === value) : undefined;

  const checkUnique = (given: Partial<Account>, ownId = ''): void => {
    for (const [field, name] of Object.entries(UNIQUE) as [UniqueField, string][]) {
      const holder = findBy(field, given[field] ?? '');
      if (holder && holder.id !== ownId) throw new Refusal(409, `${name} is already in use`, { field });
    }
  };
  const store = (account: Account): Account => {
    file.update((content) => ({ ...content, accounts: { ...content.accounts, [account.id]: account } }));
    return account;
  };

  return {
    file,
    all,
    find,
    findBy,
    /** Finds an account by nickname, or by an address that is known to be theirs. */
    findNamed: (name: string): Account => {
      const wanted = name.toLowerCase().replace(/^@/, '');
      const email = withAsciiDomain(wanted);
      const isTheirs = (one: Account) => withAsciiDomain(one.email) === email && hasProvenEmail(one);
      const found = findBy('nickname', wanted) ?? all().find(isTheirs);
      if (!found) throw new Refusal(404, `There is no VarNelo account for "${name}".`);
      return found;
    },
    checkUnique,
    create: (given: Partial<Omit<Account, 'id'>>): Account => {
      checkUnique(given);
      return store({ ...EMPTY, ...given, id: newId() });
    },
    change: (account: Account, given: Partial<Omit<Account, 'id'>>): Account => {
      checkUnique(given, account.id);
      return store({ ...(find(account.id) ?? account), ...given });
    },
  };
};
export type Accounts = ReturnType<typeof createAccounts>;
