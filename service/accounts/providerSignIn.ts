import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { ProviderUser } from '../platforms/providers';
import type { Account, Accounts } from './accounts';
import { readProfile } from './profileRules';
import type { SignIns } from './signIns';

type Given = { accounts: Accounts; signIns: SignIns };

export const requireConsent = (body: Fields): void => {
  if (body.legalConsentAccepted !== true)
    throw new Refusal(400, 'Please agree to the Terms and Privacy Policy.', { code: 'CONSENT_REQUIRED' });
};

/**
 * The account that has the address of somebody for whom a provider has vouched. Anybody can have made it with an
 * address that is not theirs: unless that was proven, they lose every way into it.
 */
const findForOwner = ({ accounts, signIns }: Given, email: string, authMethod: string): Account | undefined => {
  const known = accounts.findBy('email', email);
  if (!known || known.isEmailProven || known.authMethod !== 'varnelo') return known;
  signIns.endAll(known.id);
  return accounts.change(known, {
    ...{ authMethod, passwordHash: '', isConfirmed: true, verificationChannel: 'email' },
    ...{ phoneNumber: '', phoneNumberToChange: '', pendingEmail: '' },
  });
};

/** The provider has confirmed the address; what the operator types cannot change it. */
export const registerFromProvider = (given: Given, user: Fields, body: Fields): Account => {
  const [email, authMethod] = [asText(user.email).toLowerCase(), asText(user.authMethod)];
  const profile = readProfile({ ...body, email: undefined });
  return (
    findForOwner(given, email, authMethod) ??
    given.accounts.create({ fullName: asText(user.fullName), ...profile, email, authMethod, isConfirmed: true })
  );
};

/** Finds the account of somebody for whom a provider has vouched, or makes it. */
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
