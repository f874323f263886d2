/*
 * Serves the part of sign-ins and platform connections that needs the operator's browser. A start
 * call registers an attempt in `consents`, the consent page checks its query against that attempt,
 * and the posted answer settles it. The Studio then fetches the result with a handoff and a
 * verifier, or, when it runs in a browser, by delivery to its page or by polling. The routes of
 * one `oauthRoutes` call share the mailed codes and the count of tries, so a wrong code in one
 * request affects the next for the same address.
 */
import { randomInt } from 'node:crypto';
import { readProfile } from '../accounts/profileRules';
import { hasAccount, signInWithProvider } from '../accounts/providerSignIn';
import { createTries, TRIES_COUNT_MINUTES } from '../accounts/tries';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import { codePage, consentPage, deliveryPage, returnPage } from '../oauth/consentPage';
import type { Attempt } from '../oauth/consents';
import { APPLE_REDIRECT, CONSENT_RULES, type ConsentRules } from '../oauth/providers';
import type { UserServices } from './services';

const NOTHING = new Reply(204, undefined);

/** The values that a request to the provider must hold, beside its scopes. */
const expectedOf = ({ codeChallenge }: Attempt, rules: ConsentRules, calledAt: string) => ({
  redirect: rules.redirect.startsWith('https:') ? rules.redirect : `${calledAt}/callback${rules.redirect}`,
  challenge: {
    none: null,
    proof: codeChallenge,
    hex: Buffer.from(codeChallenge, 'base64url').toString('hex'),
  }[rules.challenge],
});

/** A Studio in a browser identifies its attempt by the provider and the purpose. */
const webNameOf = (provider: string): string => (provider.endsWith('-platform') ? provider : `${provider}-login`);

/** Sign-ins and connections that need the operator's browser: the Studio's calls, and the pages. */
export const oauthRoutes = (services: UserServices): Routes => {
  const { accounts, signIns, providers, connectedAccounts, consents, mail, isOpenToOthers } = services;

  // One code at most for each address, since a new one overwrites the old. The map lives in
  // memory, so a code mailed before a restart counts as wrong.
  const codes = new Map<string, string>();
  const tries = createTries();
  /** Each code allows one guess. After a wrong one, the next code is sent. */
  const isCodeFor = (email: string, given: string): boolean => {
    // A first submission has no code yet. It arrives here as an empty string, counts as a miss,
    // and so leads to the first mail below.
    const isRight = given !== '' && codes.get(email) === given;
    // Deleted whether right or wrong, so that no code can be tried a second time.
    codes.delete(email);
    if (isRight) {
      tries.forget(email);
      return true;
    }
    // Checked before a new code is made. The old one is already gone, so even its right digits no
    // longer help at this point.
    if (tries.areUsedUp(email))
      throw new Refusal(429, `Too many wrong codes. Try again in ${TRIES_COUNT_MINUTES} minutes.`);
    tries.add(email);
    // The upper bound is excluded, so the number lies between 0 and 999999. Padding keeps six
    // digits: 42 becomes 000042.
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    mail.send({ to: email, text: 'Your code for the provider’s page is', code });
    codes.set(email, code);
    return false;
  };

  const showConsent = ({ query, path, calledAt }: Call): Reply => {
    const attempt = consents.find(query.get('state') ?? '');
    if (!attempt) throw new Refusal(400, 'The Studio has not started this attempt, or it has ended.');
    const { provider, nonce, rules } = attempt;
    const scopes = query.get('scope')?.split(rules.separator) ?? [];
    const { redirect, challenge } = expectedOf(attempt, rules, calledAt);
    // Scopes are compared as sorted copies, so their order in the query does not matter. Where the
    // rules expect no challenge, the expected value is null, which is also what an absent
    // parameter gives, so a challenge sent anyway is refused.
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

  /** For a Studio in a browser, the service itself builds the request to the provider. */
  const startInBrowser = (provider: string, { body, calledAt }: Call, accountId?: string) => {
    if (!asText(body.webOrigin)) throw new Refusal(400, 'The page must say where it is.');
    consents.start(provider, body, accountId);
    // The attempt is read back by the state that the caller chose. If none is registered under it,
    // the call is refused instead of answered with a link that `showConsent` would reject.
    const attempt = consents.find(asText(body.state));
    if (!attempt) throw new Refusal(400, 'This attempt cannot be started.');
    const { rules, state, nonce } = attempt;
    // `showConsent` compares with the result of the same function, so the link built here and the
    // check there cannot drift apart.
    const { redirect, challenge } = expectedOf(attempt, rules, calledAt);
    const asked = new URLSearchParams({ client_id: rules.client, redirect_uri: redirect, state });
    asked.set('scope', rules.scopes.join(rules.separator));
    if (challenge) asked.set('code_challenge', challenge);
    if (nonce) asked.set('nonce', nonce);
    return { authorizationUrl: `${calledAt}/consent/${rules.address}?${asked}` };
  };

  // Accepts only an attempt of this provider without an account. Attempts that a signed-in
  // operator starts carry an account id and are redeemed through `auth/studio-connect-platform`.
  const redeem = (provider: string, body: Fields) =>
    consents.redeem(
      asText(body.handoff),
      asText(body.verifier),
      (attempt) => attempt.provider === provider && !attempt.accountId,
    ).grant;
  /** Empty for a sign-in, which must not count as a connection. */
  const connectionOf = ({ provider }: Fields) => asText(provider).match(/^.+-platform$/)?.[0] ?? '';

  // Both providers end with a token that the Studio receives. Apple has routes of its own below,
  // because its start returns the client and redirect address, and its redeem signs in at once.
  const signInRoutes = (provider: 'google' | 'facebook'): Routes => ({
    [`POST callback/${provider}/studio/start`]: ({ body }) => {
      consents.start(provider, body);
      return NOTHING;
    },
    [`POST callback/${provider}/studio/redeem`]: ({ body }) => ({
      accessToken: providers.issueToken({ provider, ...redeem(provider, body) }),
    }),
  });

  // Every consent address has the same handler, which compares the path itself. A state started
  // for one provider therefore fails at the address of another.
  return {
    ...Object.fromEntries(
      Object.values(CONSENT_RULES).map(({ address }) => [`GET consent/${address}`, showConsent] as const),
    ),
    'POST consent': ({ body }) => {
      const isAllowed = body.answer === 'allow';
      const { email = '' } = isAllowed ? readProfile({ email: body.email }) : {};
      const fullName = asText(body.fullName);
      const grant = { email, fullName, rtmpAddress: asText(body.rtmpAddress) };
      const state = asText(body.state);
      const attempt = consents.find(state);
      const isSignIn = attempt !== undefined && attempt.rules.callback !== 'platform';
      // A code is asked for when a sign-in is allowed and either the service is open to others or
      // the address already has an account. Refusals, connections and unknown states go straight
      // on to `consents.answer`.
      const needsCode = isAllowed && isSignIn && (isOpenToOthers || hasAccount(accounts, email));
      if (needsCode && !isCodeFor(email, asText(body.code))) return codePage({ state, email, fullName });
      const provider = webNameOf(attempt?.provider ?? '');
      const { webOrigin, callback, outcome } = consents.answer(state, isAllowed ? grant : undefined);
      // A browser Studio gets the outcome under the name it used to start, so google becomes
      // google-login. Any other Studio is called back through its own URL scheme.
      if (webOrigin) return deliveryPage(webOrigin, { provider, ...outcome });
      return returnPage(`varnelo-studio://oauth/${callback}/callback?${new URLSearchParams(outcome)}`);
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

    // For a Studio whose accounts are on another service: only the operator's browser comes here.
    'POST callback/platform/studio/start': ({ body }) => {
      consents.start(connectionOf(body), body);
      return NOTHING;
    },
    'POST callback/platform/studio/redeem': ({ body }) => ({
      authorizationValue: new URLSearchParams(redeem(connectionOf(body), body)).toString(),
    }),

    'POST callback/web/studio/start': (call) =>
      startInBrowser(asText(call.body.provider).match(/^(.+)-login$/)?.[1] ?? '', call),
    'POST callback/web/studio/poll': ({ body }) => consents.outcomeOf(asText(body.state), asText(body.verifier)),

    'POST auth/studio-oauth/start': (call) => {
      // The attempt is bound to this account, and `isWanted` below compares the id when the
      // connection is made.
      const { id } = signIns.signedIn(call).account;
      if (call.body.runtime === 'web') return startInBrowser(connectionOf(call.body), call, id);
      consents.start(connectionOf(call.body), call.body, id);
      return NOTHING;
    },
    'POST auth/studio-connect-platform': (call) => {
      const { account } = signIns.signedIn(call);
      const { body, calledAt, bearer } = call;
      // The provider's own path is added for a browser Studio or for YouTube. In other cases the
      // address ends in plain `/callback`.
      const redirectPath = ({ provider, webOrigin }: Attempt) =>
        `/callback${webOrigin || body.platform === 'YouTube' ? CONSENT_RULES[provider]?.redirect : ''}`;
      // A relayed value is a grant written as a query string, the form that
      // `callback/platform/studio/redeem` returns. If it has entries, the attempt is found by its
      // state, otherwise by its handoff.
      const relayed = new URLSearchParams(asText(body.oauthRelayValue));
      const redirect = asText(body.redirectUri);
      const verifier = asText(body.oauthVerifier);
      // All conditions must hold. `socialApproach` has to be sent as a real boolean, because a
      // missing one equals neither true nor false. A relayed redirect is compared only by its end,
      // since its beginning may belong to another service.
      const isWanted = (attempt: Attempt) =>
        attempt.accountId === account.id &&
        CONSENT_RULES[attempt.provider]?.platform === body.platform &&
        attempt.baseConnectionId === asText(body.baseConnectionId) &&
        (attempt.provider === 'linkedin-social-platform') === body.socialApproach &&
        (relayed.size
          ? redirect.endsWith(redirectPath(attempt))
          : redirect === `${calledAt}${redirectPath(attempt)}`) &&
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
      // The second consent only adds rights to the connection that the first one made.
      if (provider === 'linkedin-social-platform' && baseConnectionId) return { connectionId: baseConnectionId };
      return { connectionId: connectedAccounts.connect(account.id, asText(body.platform).toLowerCase(), grant) };
    },
  };
};
