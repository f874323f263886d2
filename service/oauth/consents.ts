import { createHash, randomBytes } from 'node:crypto';
import type { Fields } from '../http/fields';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import { CONSENT_RULES, type ConsentRules } from './providers';

const ATTEMPT_LASTS_MS = 10 * 60 * 1000;

/** What the operator has agreed to, and as whom. */
export type Grant = { email: string; fullName: string; rtmpAddress: string };
export type Attempt = {
  provider: string;
  state: string;
  codeChallenge: string;
  nonce: string;
  /** Whose connection it becomes; empty for a sign-in, and where the account belongs to another service. */
  accountId: string;
  baseConnectionId: string;
};
type Kept = Attempt & { startedAt: number; handoff?: string; grant?: Grant };

const invalidLink = () =>
  new Refusal(400, 'This sign-in link is no longer valid. Please try again.', { code: 'HANDOFF_INVALID' });

/** The Studio's attempts, from their start to the one time that each of them is redeemed. */
export const createConsents = () => {
  let attempts: Kept[] = [];
  const forget = (attempt: Kept) => {
    attempts = attempts.filter((other) => other !== attempt);
  };
  const find = (state: string): (Kept & { rules: ConsentRules }) | undefined => {
    const attempt = attempts.find((one) => one.state === state);
    const rules = attempt && CONSENT_RULES[attempt.provider];
    return attempt && rules && { ...attempt, rules };
  };

  /** A wrong proof spends the attempt, too. */
  const finish = (
    attempt: Kept | undefined,
    grant: Grant | undefined,
    verifier: string,
    isWanted: (attempt: Attempt) => boolean,
  ): Attempt & { grant: Grant } => {
    if (!attempt || !grant) throw invalidLink();
    forget(attempt);
    const proof = createHash('sha256').update(verifier).digest('base64url');
    if (proof !== attempt.codeChallenge || !isWanted(attempt)) throw invalidLink();
    return { ...attempt, grant };
  };

  return {
    start: (provider: string, body: Fields, accountId = ''): void => {
      const [state, codeChallenge] = [asText(body.state), asText(body.codeChallenge)];
      const isUsable = /^studio\.[\w.-]+:[\w-]{32,}$/.test(state) && /^[\w-]{43}$/.test(codeChallenge);
      if (!isUsable || !Object.hasOwn(CONSENT_RULES, provider) || find(state))
        throw new Refusal(400, 'This attempt cannot be started.', { code: 'ATTEMPT_INVALID' });
      const [nonce, baseConnectionId] = [asText(body.nonce), asText(body.baseConnectionId)];
      if (provider === 'apple' && !nonce) throw new Refusal(400, 'A nonce is required.');
      attempts = [
        ...attempts.filter(({ startedAt }) => Date.now() - startedAt < ATTEMPT_LASTS_MS),
        { provider, state, codeChallenge, nonce, accountId, baseConnectionId, startedAt: Date.now() },
      ];
    },

    find,

    /** The operator has answered. Gives the link that leads the browser back to the Studio. */
    answer: (state: string, grant: Grant | undefined): string => {
      const attempt = attempts.find((one) => one.state === state);
      const callback = attempt && CONSENT_RULES[attempt.provider]?.callback;
      if (!attempt || !callback || attempt.handoff) throw new Refusal(400, 'This page has been answered already.');
      const link = (parameters: Record<string, string>) =>
        `varnelo-studio://oauth/${callback}/callback?${new URLSearchParams({ state, ...parameters })}`;
      if (!grant) {
        forget(attempt);
        return link({ error: callback === 'apple' ? 'user_cancelled_authorize' : 'access_denied' });
      }
      attempt.handoff = randomBytes(32).toString('base64url');
      attempt.grant = grant;
      return link({ handoff: attempt.handoff });
    },

    /** Works once, and only for whoever has started the attempt. */
    redeem: (handoff: string, verifier: string, isWanted: (attempt: Attempt) => boolean) => {
      const attempt = attempts.find((one) => one.handoff !== undefined && one.handoff === handoff);
      return finish(attempt, attempt?.grant, verifier, isWanted);
    },
    /** The operator has agreed on the page of another service, which the Studio has asked for the grant. */
    redeemRelayed: (state: string, grant: Grant, verifier: string, isWanted: (attempt: Attempt) => boolean) =>
      finish(
        attempts.find((one) => one.state === state),
        grant,
        verifier,
        isWanted,
      ),
  };
};
export type Consents = ReturnType<typeof createConsents>;
