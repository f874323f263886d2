import { signInWithProvider } from '../accounts/providerSignIn';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import { consentPage, returnPage } from '../oauth/consentPage';
import type { Attempt } from '../oauth/consents';
import { APPLE_REDIRECT, CONSENT_RULES } from '../oauth/providers';
import type { UserServices } from './services';

const NOTHING = new Reply(204, undefined);

/** The sign-ins and connections that go through the operator's browser: what the Studio asks, and the pages there. */
export const oauthRoutes = (services: UserServices): Routes => {
  const { signIns, providers, connectedAccounts, consents } = services;

  const showConsent = ({ query, path, calledAt }: Call): Reply => {
    const attempt = consents.find(query.get('state') ?? '');
    if (!attempt) throw new Refusal(400, 'The Studio has not started this attempt, or it has ended.');
    const { provider, codeChallenge, nonce, rules } = attempt;
    const scopes = query.get('scope')?.split(rules.separator) ?? [];
    const challenge = {
      none: null,
      proof: codeChallenge,
      hex: Buffer.from(codeChallenge, 'base64url').toString('hex'),
    }[rules.challenge];
    const redirect = rules.redirect.startsWith('https:') ? rules.redirect : `${calledAt}/callback${rules.redirect}`;
    const refusals: [isWrong: boolean, what: string][] = [
      [path !== `consent/${rules.address}`, 'address'],
      [(query.get('client_id') ?? query.get('client_key')) !== rules.client, 'client'],
      [query.get('redirect_uri') !== redirect, 'redirect address'],
      [[...scopes].sort().join() !== [...rules.scopes].sort().join(), 'scopes'],
      [query.get('code_challenge') !== challenge, 'challenge'],
      [provider === 'apple' && query.get('nonce') !== nonce, 'nonce'],
    ];
    const wrong = refusals.find(([isWrong]) => isWrong)?.[1];
    if (wrong) throw new Refusal(400, `The request has a wrong ${wrong}.`, { code: 'CONSENT_INVALID' });
    const name = rules.platform ?? provider.replace(/^./, (letter) => letter.toUpperCase());
    return consentPage({ provider: name, state: attempt.state, scopes, isConnection: rules.callback === 'platform' });
  };

  const redeem = (provider: string, body: Fields) =>
    consents.redeem(
      asText(body.handoff),
      asText(body.verifier),
      (attempt) => attempt.provider === provider && !attempt.accountId,
    ).grant;
  /** A sign-in does not pass for a connection. */
  const connectionOf = ({ provider }: Fields) => asText(provider).match(/^.+-platform$/)?.[0] ?? '';

  const signInRoutes = (provider: 'google' | 'facebook'): Routes => ({
    [`POST callback/${provider}/studio/start`]: ({ body }) => {
      consents.start(provider, body);
      return NOTHING;
    },
    [`POST callback/${provider}/studio/redeem`]: ({ body }) => ({
      accessToken: providers.issueToken({ provider, ...redeem(provider, body) }),
    }),
  });

  return {
    ...Object.fromEntries(
      Object.values(CONSENT_RULES).map(({ address }) => [`GET consent/${address}`, showConsent] as const),
    ),
    'POST consent': ({ body }) => {
      const [email, fullName] = [asText(body.email).toLowerCase(), asText(body.fullName)];
      const grant = { email, fullName, rtmpAddress: asText(body.rtmpAddress) };
      return returnPage(consents.answer(asText(body.state), body.answer === 'allow' ? grant : undefined));
    },

    ...signInRoutes('google'),
    ...signInRoutes('facebook'),
    'POST callback/apple/studio/start': ({ body }) => {
      consents.start('apple', body);
      return { clientId: CONSENT_RULES.apple?.client, redirectUri: APPLE_REDIRECT };
    },
    'POST callback/apple/studio/redeem': ({ body }) => {
      const { email, fullName } = redeem('apple', body);
      return signInWithProvider(services, { provider: 'apple', email, fullName }, body);
    },

    // For a Studio whose accounts are with another service: only the operator's browser comes here.
    'POST callback/platform/studio/start': ({ body }) => {
      consents.start(connectionOf(body), body);
      return NOTHING;
    },
    'POST callback/platform/studio/redeem': ({ body }) => ({
      authorizationValue: new URLSearchParams(redeem(connectionOf(body), body)).toString(),
    }),

    'POST auth/studio-oauth/start': (call) => {
      consents.start(connectionOf(call.body), call.body, signIns.signedIn(call).account.id);
      return NOTHING;
    },
    'POST auth/studio-connect-platform': (call) => {
      const { account } = signIns.signedIn(call);
      const { body, calledAt, bearer } = call;
      const redirectPath = `/callback${body.platform === 'YouTube' ? '/google' : ''}`;
      const [relayed, redirect, verifier] = [
        new URLSearchParams(asText(body.oauthRelayValue)),
        asText(body.redirectUri),
        asText(body.oauthVerifier),
      ];
      const isWanted = (attempt: Attempt) =>
        attempt.accountId === account.id &&
        CONSENT_RULES[attempt.provider]?.platform === body.platform &&
        attempt.baseConnectionId === asText(body.baseConnectionId) &&
        (attempt.provider === 'linkedin-social-platform') === body.socialApproach &&
        (relayed.size ? redirect.endsWith(redirectPath) : redirect === `${calledAt}${redirectPath}`) &&
        body.userToken === bearer;
      const read = (name: string) => relayed.get(name) ?? '';
      const { grant, provider, baseConnectionId } = relayed.size
        ? consents.redeemRelayed(
            asText(body.oauthState),
            { email: read('email'), fullName: read('fullName'), rtmpAddress: read('rtmpAddress') },
            verifier,
            isWanted,
          )
        : consents.redeem(asText(body.oauthHandoff), verifier, isWanted);
      // The second consent only widens the connection that the first one has made.
      if (provider === 'linkedin-social-platform' && baseConnectionId) return { connectionId: baseConnectionId };
      return { connectionId: connectedAccounts.connect(account.id, asText(body.platform).toLowerCase(), grant) };
    },
  };
};
