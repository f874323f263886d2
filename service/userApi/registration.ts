import type { Account } from '../accounts/accounts';
import { hashPassword } from '../accounts/passwords';
import { checkPassword, PROFILE_FIELDS, readProfile, requireFields } from '../accounts/profileRules';
import { registerFromProvider, requireConsent, signInWithProvider } from '../accounts/providerSignIn';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

/** The service runs on the computer of its only user, so both are in the same country. */
const countryHere = () => {
  const { locale } = Intl.DateTimeFormat().resolvedOptions();
  const countryCode = new Intl.Locale(locale).maximize().region ?? 'US';
  return { countryCode, countryName: new Intl.DisplayNames(['en'], { type: 'region' }).of(countryCode) };
};

export const registrationRoutes = (services: UserServices): Routes => {
  const { accounts, signIns, challenge, passwordCheck, verification, providers } = services;

  const registerWithPassword = async (body: Fields): Promise<Account> => {
    const profile = readProfile(body);
    requireFields(profile, PROFILE_FIELDS);
    const password = challenge.read(asText(body.password));
    checkPassword(password);
    const known = accounts.findBy('email', profile.email ?? '');
    // If the answer was lost, the same registration is sent again.
    if (known && !known.isConfirmed && (await passwordCheck.isOwner(known.email, password))) {
      verification.sendWhenNeeded(known);
      return known;
    }
    accounts.checkUnique(profile);
    const passwordHash = await hashPassword(password);
    const channel = asText(body.verificationChannel) === 'email' ? 'email' : 'sms';
    const account = accounts.create({ ...profile, passwordHash, verificationChannel: channel });
    verification.send(account);
    return account;
  };

  return {
    'POST auth/register': async ({ body, bearer }) => {
      requireConsent(body);
      const provided = signIns.readTemporaryToken(bearer);
      return signIns.start(
        provided ? registerFromProvider(services, provided, body) : await registerWithPassword(body),
      );
    },

    'POST auth/check-is-register': ({ body }) => {
      const provider = asText(body.platform);
      const user = providers.userOf(provider, asText(body.accessToken));
      if (!user) throw new Refusal(401, 'This sign-in could not be checked with its provider.');
      return signInWithProvider(services, user, body);
    },

    'POST validate': ({ body }) => {
      const fields = (['email', 'nickname', 'phoneNumber'] as const).filter((field) => field in body);
      if (fields.length === 0) throw new Refusal(400, 'There is nothing to validate.');
      const isFree = (field: (typeof fields)[number]) => {
        const value = asText(body[field]);
        return !accounts.findBy(field, field === 'email' ? value.toLowerCase() : value);
      };
      return Object.fromEntries(fields.map((field) => [`${field}IsAvailable`, isFree(field)]));
    },

    'GET auth/country-by-ip': countryHere,
  };
};
