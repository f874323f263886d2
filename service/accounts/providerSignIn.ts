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

/** The provider has confirmed the address; what the operator types cannot change it. */
export const registerFromProvider = (accounts: Accounts, user: Fields, body: Fields): Account => {
  const email = asText(user.email).toLowerCase();
  const profile = readProfile({ ...body, email: undefined });
  return (
    accounts.findBy('email', email) ??
    accounts.create({
      fullName: asText(user.fullName),
      ...profile,
      email,
      authMethod: asText(user.authMethod),
      isConfirmed: true,
    })
  );
};

/** Finds the account of somebody for whom a provider has vouched, or makes it. */
export const signInWithProvider = ({ accounts, signIns }: Given, user: ProviderUser, body: Fields) => {
  const known = accounts.findBy('email', user.email.toLowerCase());
  if (known) return { ...signIns.start(known), isRegister: true, isNewUser: false };
  const claim = { email: user.email, fullName: user.fullName, authMethod: user.provider };
  if (body.quickSignup !== true)
    return { accessToken: signIns.temporaryToken(claim), isRegister: false, isNewUser: false };
  requireConsent(body);
  const created = registerFromProvider(accounts, claim, { location: body.location });
  return { ...signIns.start(created), isRegister: true, isNewUser: true };
};
