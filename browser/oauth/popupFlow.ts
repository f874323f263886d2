/*
 * Signs in and connects accounts from a browser page, in the form in which the host knows a
 * provider flow. The slot opens the pop-up and hands out a signal, and `agree` finds the pop-up
 * again by that signal, so the signal must come from `slot.hold`. `agree` then asks the service
 * for an address, shows it and waits for the handoff. Signing in and connecting differ in what
 * they send and in what they make of the result.
 */
import { fieldsOf, firstText } from '../../bridge/reading';
import type { ServerClients } from '../../host/api/serverClients';
import type { ProviderFlow } from '../../host/oauth/providerFlow';
import { PROVIDERS, redirectOf } from '../../host/oauth/providers';
import { base64Url, randomText } from '../base64Url';
import { createDelivery } from './delivery';
import { createPopupSlot, type OpenPopup } from './popup';

type Given = {
  clients: Pick<ServerClients, 'userAxios' | 'userApiStatus'>;
  serverUrlUser: string;
  /** The origin of the Studio's own page. */
  webOrigin: string;
  messages: Pick<EventTarget, 'addEventListener'>;
  openPopup: OpenPopup;
  log: ProviderFlow['log'];
  tellOpened: (provider: string) => void;
  tellReturned: (provider: string) => void;
  pollEveryMs?: number;
};

type Step = {
  provider: string;
  label: string;
  startPath: string;
  /**
   * Signing in passes none, as there is no account yet.
   */
  token?: string;
  body?: object;
  /**
   * Sends the same hash a second time, written in hex, for providers whose `challenge` is `hex`.
   */
  isProvenInHex?: boolean;
  /** The provider's name in the page. */
  shown: string;
  signal: AbortSignal;
};

/**
 * The padding keeps two digits per byte: 10 becomes `0a`, not `a`, so a hash has 64 characters.
 */
const hexOf = (bytes: Uint8Array): string => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

/** Signs in and connects accounts through a pop-up. The service itself asks the provider, and passes on the answer. */
export const createPopupFlow = ({ clients, serverUrlUser, webOrigin, openPopup, ...given }: Given): ProviderFlow => {
  const callbackOrigin = new URL(serverUrlUser).origin;
  const { slot, show } = createPopupSlot(openPopup);
  const deliver = createDelivery({ ...given, clients, callbackOrigin });

  /** The page must be encrypted, unless a service on this computer stands in for the provider. */
  const checkedAddress = (address: string): string => {
    if (!URL.canParse(address)) throw new Error('The authorization server returned an invalid sign-in URL.');
    const { protocol, origin, href } = new URL(address);
    if (protocol !== 'https:' && origin !== callbackOrigin)
      throw new Error('The authorization server returned an insecure sign-in URL.');
    return href;
  };

  const agree = async ({ provider, label, startPath, token, signal, ...step }: Step) => {
    // For Google this gives `studio.web.google-login:` and a random text, so messages of another
    // attempt do not match.
    const state = `studio.web.${label}:${randomText()}`;
    const verifier = randomText();
    // Only this hash leaves with the start request. The verifier is returned with the handoff, for
    // the caller to redeem both.
    const proof = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier)));
    // `step.body` is spread first, so it cannot replace the state or the challenge.
    const { data } = await clients.userAxios(startPath, {
      method: 'POST',
      token,
      signal,
      body: {
        ...step.body,
        provider,
        state,
        codeChallenge: base64Url(proof),
        webOrigin,
        ...(step.isProvenInHex && { providerCodeChallenge: hexOf(proof) }),
      },
    });
    // The attempt may have been cancelled during the request, and then no page may be shown or
    // reported as opened.
    signal.throwIfAborted();
    const popup = show(signal, checkedAddress(firstText(fieldsOf(data).authorizationUrl)));
    given.tellOpened(step.shown);
    const handoff = await deliver({ provider, state, verifier, webOrigin }, popup, signal);
    return { handoff, verifier };
  };

  return {
    slot,
    env: {},
    isPackaged: true,
    log: given.log,
    agreeToSignIn: (provider, signal) =>
      agree({
        provider: `${provider}-login`,
        label: `${provider}-login`,
        shown: provider,
        signal,
        startPath: 'callback/web/studio/start',
        ...(provider === 'apple' && { body: { nonce: randomText() } }),
      }),
    // LinkedIn's second page builds on the connection from the first, so a missing id must fail
    // before `agree` starts anything.
    agreeToConnect: async ({ provider, key, token, baseConnectionId, signal }) => {
      if (provider === 'linkedin-social' && !baseConnectionId)
        throw new Error('LinkedIn did not finish connecting. Please try again.');
      const { handoff, verifier } = await agree({
        provider: `${provider}-platform`,
        label: `platform.${provider}`,
        shown: key,
        token,
        signal,
        startPath: 'auth/studio-oauth/start',
        body: { runtime: 'web', ...(baseConnectionId && { baseConnectionId }) },
        isProvenInHex: PROVIDERS[provider].challenge === 'hex',
      });
      // Reached only with a handoff; a declined or cancelled attempt throws earlier.
      given.tellReturned(key);
      return {
        oauthHandoff: handoff,
        oauthVerifier: verifier,
        redirectUri: redirectOf(provider, `${callbackOrigin}/callback`),
      };
    },
  };
};
