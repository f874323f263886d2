/*
 * Takes the operator to a provider's page in their own browser, and comes back with proof that
 * they agreed. Each path creates an attempt and passes `browser.consent` a `register` step, which
 * announces the state and challenge to a service and returns the page's address. `consent` then
 * waits for the link with the same state, and yields its hand-off code. A sign-in returns that
 * code with the verifier, while a connection may first exchange both at the relay.
 */
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import type { ServerClients } from '../api/serverClients';
import { createAppleAuthAttempt, createOAuthAttempt, providerChallenge } from './attempt';
import { type BrowserConsent, createBrowserConsent } from './browserConsent';
import type { Agreement, ConnectionStep, ProviderFlow, SignInProvider } from './providerFlow';
import { consentAddress, PROVIDERS, redirectOf, withParameters } from './providers';

const CANNOT_OPEN = 'Failed to open the browser for sign-in.';
const APPLE_ADDRESS = 'https://appleid.apple.com/auth/authorize';
const APPLE_MISSING = 'Sign in with Apple is not configured on the VarNelo server.';
const APPLE_ELSEWHERE =
  'Sign in with Apple is unavailable while Studio uses a local test User Server. Run Studio against the same VarNelo User Server as the Apple callback and try again.';

const agreeWithApple = async (browser: BrowserConsent, signal: AbortSignal): Promise<Agreement> => {
  // Checked before an attempt exists, so nothing is registered and no browser opens. It also holds
  // when the user server's address cannot be parsed.
  if (browser.isRelayElsewhere()) throw new Error(APPLE_ELSEWHERE);
  const attempt = createAppleAuthAttempt();
  const { state, nonce, verifier, proofChallenge: codeChallenge } = attempt;
  const handoff = await browser.consent({
    callback: 'apple',
    provider: 'apple',
    attempt,
    signal,
    cannotOpen: CANNOT_OPEN,
    // `consent` runs this after it has started to wait for the state, so even a link that returns
    // at once finds its attempt.
    register: async () => {
      const begun = await browser.askRelay(
        'callback/apple/studio/start',
        { state, nonce, codeChallenge },
        { status: 200, otherwise: APPLE_MISSING },
      );
      const clientId = textOf(begun.clientId).trim();
      const redirectUri = textOf(begun.redirectUri).trim();
      if (!clientId || !/^https:\/\//i.test(redirectUri)) throw new Error(APPLE_MISSING);
      // With `form_post`, Apple posts its answer to the redirect address instead of adding it to a
      // link. Apple requires this mode when name or email is requested.
      return withParameters(APPLE_ADDRESS, [
        ['client_id', clientId],
        ['redirect_uri', redirectUri],
        ['response_type', 'code id_token'],
        ['response_mode', 'form_post'],
        ['scope', 'name email'],
        ['state', state],
        ['nonce', nonce],
      ]);
    },
  });
  return { handoff, verifier };
};

const agreeToSignIn = async (
  browser: BrowserConsent,
  provider: Exclude<SignInProvider, 'apple'>,
  signal: AbortSignal,
): Promise<Agreement> => {
  const attempt = createOAuthAttempt(`desktop-${provider}-login`);
  const { state, verifier, proofChallenge } = attempt;
  const handoff = await browser.consent({
    callback: provider,
    provider,
    attempt,
    signal,
    cannotOpen: CANNOT_OPEN,
    register: async () => {
      // Any status but 204 throws, so the page's address is built only once the relay has accepted
      // the state.
      await browser.askRelay(
        `callback/${provider}/studio/start`,
        { state, codeChallenge: proofChallenge },
        { status: 204, otherwise: 'The secure sign-in attempt could not be started.' },
      );
      // The challenge kinds repeat those of the two `-login` entries in PROVIDERS, so change both
      // places together. `...browser` supplies `callbackBase` and `env`. It stands last, so a
      // `state` or `challenge` field added to it would replace the attempt's.
      return consentAddress(`${provider}-login`, {
        state,
        challenge: providerChallenge(attempt, provider === 'google' ? 'proof' : 'none'),
        ...browser,
      });
    },
  });
  return { handoff, verifier };
};

const agreeToConnect = async (
  browser: BrowserConsent,
  clients: Pick<ServerClients, 'userAxios'>,
  { provider, key, token, baseConnectionId, signal }: ConnectionStep,
) => {
  const attempt = createOAuthAttempt(`platform.${provider}`);
  const { state, verifier, proofChallenge: codeChallenge } = attempt;
  // Sent unchanged to the service and, if separate, to the relay. For Twitch the name is
  // `twitch-platform`, and redeeming must use the same one.
  const registration = { provider: `${provider}-platform`, state, codeChallenge };
  const isRelayElsewhere = browser.isRelayElsewhere();

  const handoff = await browser.consent({
    callback: 'platform',
    provider: key,
    attempt,
    signal,
    cannotOpen: `Failed to open the browser for ${key} authorization.`,
    register: async () => {
      // An empty `baseConnectionId` adds no field to the body, so the service sees a plain new
      // connection.
      const { status, data } = await clients.userAxios('auth/studio-oauth/start', {
        method: 'POST',
        token,
        signal,
        body: { ...registration, ...(baseConnectionId && { baseConnectionId }) },
      });
      if (status !== 204)
        throw new Error(firstText(fieldsOf(data).message) || 'The secure platform connection could not be started.');
      // A separate relay needs the same state and challenge, because the hand-off is later
      // redeemed there with this verifier.
      if (isRelayElsewhere)
        await browser.askRelay('callback/platform/studio/start', registration, {
          status: 204,
          otherwise: 'The secure platform relay could not be started.',
        });
      const challenge = providerChallenge(attempt, PROVIDERS[provider].challenge);
      return consentAddress(provider, { state, challenge, ...browser });
    },
  });
  // Not reached when the attempt was cancelled, declined or timed out, because `consent` throws
  // then.
  browser.tellReturned(key);

  // Exchanges the hand-off and verifier at the relay for a value that the service receives in
  // place of the hand-off.
  const redeemElsewhere = async () => {
    const otherwise = 'The secure platform relay could not be redeemed.';
    const { authorizationValue } = await browser.askRelay(
      'callback/platform/studio/redeem',
      { provider: registration.provider, handoff, verifier },
      { status: 200, otherwise },
    );
    if (!textOf(authorizationValue)) throw new Error(otherwise);
    return { oauthRelayValue: authorizationValue, oauthState: state };
  };
  // The declared result names two fields, but the hand-off or the relay's value travels along as
  // well. For YouTube the redirect ends in `/google`, exactly as in the address of the consent
  // page.
  return {
    oauthVerifier: verifier,
    redirectUri: provider === 'youtube' ? redirectOf(provider, browser.callbackBase) : browser.callbackBase,
    ...(isRelayElsewhere ? await redeemElsewhere() : { oauthHandoff: handoff }),
  };
};

/**
 * Connecting also calls the user service, so `clients` must offer `userAxios` besides the relay
 * call.
 */
type Given = Parameters<typeof createBrowserConsent>[0] & { clients: Pick<ServerClients, 'userAxios'> };

/** Uses the operator's own browser, which returns to the Studio with a link. */
export const createDesktopFlow = (given: Given): ProviderFlow => {
  const browser = createBrowserConsent(given);
  const { slot, env, isPackaged, log } = browser;
  return {
    slot,
    env,
    isPackaged,
    log,
    // Apple has its own path, because its client id and redirect address come from the relay and
    // not from PROVIDERS.
    agreeToSignIn: (provider, signal) =>
      provider === 'apple' ? agreeWithApple(browser, signal) : agreeToSignIn(browser, provider, signal),
    agreeToConnect: (step) => agreeToConnect(browser, given.clients, step),
  };
};
