/*
 * Signs in through Google, Facebook or Apple in an external browser, and registers the handlers
 * that start and cancel this. For Google and Facebook, the browser's agreement is redeemed for a
 * provider token, which then goes to the service; for Apple, redeeming already gives the session.
 * Both ways return a `status` and `data`, so the tokens and the user are read in one place. The
 * browser slot supplies the signal for cancelling, and the account's claim decides whether a
 * finished sign-in may still be adopted.
 */
import type { AuthAnswer, SignedIn } from '../../bridge/account/auth';
import { type Fields, fieldsOf, firstText, textOf } from '../../bridge/reading';
import { ApiFailure, normalizeAxiosError } from '../api/failures';
import { isCancelledLogin } from '../oauth/browserSlot';
import type { ProviderFlow } from '../oauth/providerFlow';
import { pause } from '../pause';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import { countryByIp } from './registrationNetwork';
import { type AuthServices, forOwnPage, GENERAL_FAILURE } from './services';
import { describeAuthResponseShape, tokensOf, userFromToken } from './userRecord';

/**
 * The sign-in waits at most this long for the country, which is optional in the request.
 */
const COUNTRY_WITHIN_MS = 1500;
const LINK_INVALID = 'This sign-in link is no longer valid. Please try again.';

const NAMES = { google: 'Google', facebook: 'Facebook' } as const;
type TokenProvider = keyof typeof NAMES;
/**
 * `Object.hasOwn` ignores inherited names, so a provider called 'toString' is not accepted.
 */
const isTokenProvider = (provider: string): provider is TokenProvider => Object.hasOwn(NAMES, provider);

const CONSENT = { quickSignup: true, legalConsentAccepted: true };

type SocialAnswer = AuthAnswer<SignedIn & { isRegister: boolean; isNewUser: boolean }>;
type Given = AuthServices & { browser: ProviderFlow };

/** Signs in with an account at a provider, in the operator's own browser. */
const createSocialSignIn = ({ clients, account, diagnose, browser }: Given) => {
  // Exchanges the browser's agreement for the answer of the relay. Anything but status 200 with a
  // token throws, with the relay's own message if there is one, so callers need no check of the
  // status.
  const redeem = async (provider: string, body: object): Promise<Fields> => {
    const path = `callback/${provider}/studio/redeem`;
    const { status, data } = await clients.oauthRelayApiStatus(path, { method: 'POST', body });
    if (status === 200 && tokensOf(data).token) return fieldsOf(data);
    browser.log.warn('oauth', `${provider} handoff redeem failed - status=${status}`);
    throw new Error(firstText(fieldsOf(data).message) || LINK_INVALID);
  };

  /** The provider's access token, with which the service finds or creates the account. */
  const providerToken = async (provider: TokenProvider, signal: AbortSignal): Promise<string> => {
    // `redeem` also accepts a token under another key or inside `data`. An answer such as `{
    // token: 't' }` gets through there but fails the next check, which needs `accessToken` at the
    // top level.
    const { accessToken } = await redeem(provider, await browser.agreeToSignIn(provider, signal));
    if (!textOf(accessToken)) throw new Error(`${NAMES[provider]} did not return an access token.`);
    return textOf(accessToken);
  };

  const askForAccount = async (provider: TokenProvider, signal: AbortSignal) => {
    const accessToken = await providerToken(provider, signal);
    // `redeem` does not get the signal, so a cancellation during it is noticed only here, before
    // the service can create an account.
    signal.throwIfAborted();
    // A failed lookup counts as no country, and so does one that is too slow. The fallback country
    // has `ok: false`, so it is not sent as the location either.
    const country = await Promise.race([
      countryByIp(clients).catch(() => undefined),
      pause(COUNTRY_WITHIN_MS, undefined),
    ]);
    // `platform` is taken out because the body uses this key for the provider. `...client` comes
    // later in the body and would overwrite it.
    const { platform: _desktop, ...client } = clients.getDesktopClientMetadata();
    return clients.userAxios('auth/check-is-register', {
      method: 'POST',
      body: {
        accessToken,
        platform: provider,
        expoPushToken: '',
        ...client,
        ...CONSENT,
        ...(country?.ok && { location: country.countryName }),
      },
    });
  };

  /** Apple answers directly to the service, so the result is a complete session. */
  const askApple = async (signal: AbortSignal) => {
    const agreement = await browser.agreeToSignIn('apple', signal);
    const data = await redeem('apple', {
      ...agreement,
      ...CONSENT,
      registrationSource: clients.getDesktopClientMetadata().registrationSource,
    });
    // The status is a constant because `redeem` throws for every other one.
    return { status: 200, data };
  };

  return async (request: { provider: string }): Promise<SocialAnswer> => {
    const provider = textOf(request.provider).trim().toLowerCase();
    if (provider === 'varnelo') return { ok: false, message: 'Use email and password for VarNelo login.' };
    // Apple is checked separately: it is not in `NAMES`, since its way yields no provider token.
    if (!isTokenProvider(provider) && provider !== 'apple')
      return { ok: false, message: 'Unsupported login provider.' };

    const click = `provider=${provider} packaged=${browser.isPackaged} flow=external-browser`;
    browser.log.info('oauth', `social-login click ${click}`);
    // If somebody signs in or out while the browser is open, this claim is no longer valid.
    const claim = account.claimSignIn();
    try {
      // The claim is already taken at this point, so it covers the whole time in the browser.
      const { status, data } = await browser.slot.hold((signal) =>
        isTokenProvider(provider) ? askForAccount(provider, signal) : askApple(signal),
      );
      diagnose('[VarNelo Desktop] social-login response shape', {
        provider,
        status,
        shape: describeAuthResponseShape(data),
      });
      const { message, error, data: inner, isRegister, isNewUser } = fieldsOf(data);
      const issued = tokensOf(data);
      const { token } = issued;
      // The service's own words come first, from the top level and then from `data`. They also
      // explain an answer without a usable user below.
      const said = firstText(message, fieldsOf(inner).message);
      if (status !== 200 || !token)
        return { ok: false, message: said || firstText(error) || `Login failed (server status ${status}).` };
      const user = userFromToken(token);
      // A token without a user is refused before `adoptIssued`, so the account never receives such
      // a session from here.
      if (!user) {
        const otherwise =
          provider === 'apple'
            ? 'The server returned an invalid VarNelo session. Please try again.'
            : 'The server returned an access token but no user profile. Please try again or contact support.';
        return { ok: false, message: said || otherwise };
      }
      // A sign-in that was overtaken looks like a cancelled one to the caller, without an error
      // message.
      if (!(await account.adoptIssued(claim, issued, user))) return { ok: false, cancelled: true };
      return { ok: true, token, user, isRegister: Boolean(isRegister), isNewUser: Boolean(isNewUser) };
    } catch (failure) {
      // This comes before the diagnostics, because a cancellation is an expected end and not a
      // failure to log.
      if (isCancelledLogin(failure)) return { ok: false, cancelled: true };
      const { status, data } = failure instanceof ApiFailure ? failure : {};
      diagnose('[VarNelo Desktop] auth:social-login failed', {
        provider,
        status,
        shape: data ? describeAuthResponseShape(data) : null,
        message: (failure as Error).message,
      });
      return { ok: false, message: normalizeAxiosError(failure, GENERAL_FAILURE) };
    }
  };
};

/**
 * Connects both handlers to the bridge. They share one `browser`, so cancelling reaches the slot
 * in which the sign-in runs, and both answer only the main window's page.
 */
export const registerSocialSignIn = (
  given: Given & Pick<Shared, 'bridge'> & { mainWindow: Pick<MainWindow, 'isPage'> },
): void => {
  const { bridge, browser, account } = given;
  const trusted = forOwnPage(given.mainWindow);
  bridge.answer('auth', 'socialLogin', trusted(createSocialSignIn(given)));
  bridge.answer(
    'auth',
    'cancelSocialLogin',
    trusted((): AuthAnswer<{ cancelled: boolean }> => ({ ok: true, cancelled: browser.slot.cancel() })),
  );
  // Signing out also cancels a sign-in that is still open in the browser.
  account.onSignedOut(() => void browser.slot.cancel());
};
