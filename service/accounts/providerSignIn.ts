import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { ProviderUser } from '../platforms/providers';
import { type Account, type Accounts, hasProvenEmail } from './accounts';
import { readProfile } from './profileRules';
import type { SignIns } from './signIns';

type Given = { accounts: Accounts; signIns: SignIns };

export const requireConsent = (body: Fields): void => {
  if (body.legalConsentAccepted !== true)
    throw new Refusal(400, 'Please agree to the Terms and Privacy Policy.', { code: 'CONSENT_REQUIRED' });
};

const providerUser = (authMethod: string, email: string): string => `${authMethod} ${email}`;

/** Says whether a provider's user with this address would be signed in to an existing account. */
export const hasAccount = (accounts: Accounts, email: string): boolean =>
  accounts.all().some((one) => one.email === email || one.providerUsers?.some((user) => user.endsWith(` ${email}`)));

/**
 * Finds the account of a user whom a provider has confirmed: the one that they have signed in to before, else the one
 * with their address. Anybody could have created that one with an address that is not theirs, so unless the address was
 * proven, its previous owner loses every way into it.
 */
const findForOwner = ({ accounts, signIns }: Given, email: string, authMethod: string): Account | undefined => {
  // A provider may keep the address to itself. Then nobody can be found by it.
  if (!email) return undefined;
  const user = providerUser(authMethod, email);
  const visited = accounts.all().find(({ providerUsers }) => providerUsers?.includes(user));
  const known = visited ?? accounts.findBy('email', email);
  if (!known || visited) return visited;
  if (hasProvenEmail(known)) return accounts.change(known, { providerUsers: [...(known.providerUsers ?? []), user] });
  signIns.endAll(known.id);
  return accounts.change(known, {
    authMethod,
    passwordHash: '',
    isConfirmed: true,
    verificationChannel: 'email',
    providerUsers: [user],
    phoneNumber: '',
    phoneNumberToChange: '',
    pendingEmail: '',
  });
};

/** The provider has confirmed the address, so the operator cannot change it here. */
export const registerFromProvider = (given: Given, user: Fields, body: Fields): Account => {
  const email = asText(user.email).toLowerCase();
  const authMethod = asText(user.authMethod);
  const profile = readProfile({ ...body, email: undefined });
  return (
    findForOwner(given, email, authMethod) ??
    given.accounts.create({
      fullName: asText(user.fullName),
      ...profile,
      email,
      authMethod,
      isConfirmed: true,
      providerUsers: email ? [providerUser(authMethod, email)] : [],
    })
  );
};

/** Finds or creates the account of a user whom a provider has confirmed. */
export const signInWithProvider = (given: Given, user: ProviderUser, body: Fields) => {
  const { signIns } = given;
  const known = findForOwner(given, user.email.toLowerCase(), user.provider);
  if (known) return { ...signIns.start(known), isRegister: true, isNewUser: false };
  const claim = { email: user.email, fullName: user.fullName, authMethod: user.provider };
  if (body.quickSignup !== true)
    return { accessToken: signIns.temporaryToken(claim), isRegister: false, isNewUser: false };
  requireConsent(body);
  const created = registerFromProvider(given, claim, { location: body.location });
  return { ...signIns.start(created), isRegister: true, isNewUser: true };
};
