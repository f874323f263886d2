import { createHash, randomBytes } from 'node:crypto';
import type { Fields } from '../http/fields';
import { asText } from '../http/fields';
import { isStudioOrigin } from '../http/origins';
import { Refusal } from '../http/refusal';
import { CONSENT_RULES, type ConsentRules } from './providers';

const ATTEMPT_LASTS_MS = 10 * 60 * 1000;

/** The account that the operator has allowed the Studio to use. */
export type Grant = { email: string; fullName: string; rtmpAddress: string };
export type Outcome = { state: string } & ({ handoff: string } | { error: string });
export type Attempt = {
  provider: string;
  state: string;
  codeChallenge: string;
  nonce: string;
  /** The account that gets the connection; empty for a sign-in, and if the account belongs to another service. */
  accountId: string;
  baseConnectionId: string;
  /** The address of a Studio in a browser, which waits for the answer there; empty for the desktop. */
  webOrigin: string;
};
type Kept = Attempt & { startedAt: number; handoff?: string; grant?: Grant; error?: string };

const proofOf = (verifier: string): string => createHash('sha256').update(verifier).digest('base64url');

const invalidLink = () =>
  new Refusal(400, 'This sign-in link is no longer valid. Please try again.', { code: 'HANDOFF_INVALID' });

/** Keeps the Studio's attempts, from their start until each of them is redeemed once. */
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

  /** A wrong proof uses up the attempt, too. */
  const finish = (
    attempt: Kept | undefined,
    grant: Grant | undefined,
    verifier: string,
    isWanted: (attempt: Attempt) => boolean,
  ): Attempt & { grant: Grant } => {
    if (!attempt || !grant) throw invalidLink();
    forget(attempt);
    if (proofOf(verifier) !== attempt.codeChallenge || !isWanted(attempt)) throw invalidLink();
    return { ...attempt, grant };
  };

  return {
    start: (provider: string, body: Fields, accountId = ''): void => {
      const state = asText(body.state);
      const codeChallenge = asText(body.codeChallenge);
      const isUsable = /^studio\.[\w.-]+:[\w-]{32,}$/.test(state) && /^[\w-]{43}$/.test(codeChallenge);
      if (!isUsable || !Object.hasOwn(CONSENT_RULES, provider) || find(state))
        throw new Refusal(400, 'This attempt cannot be started.', { code: 'ATTEMPT_INVALID' });
      const nonce = asText(body.nonce);
      const baseConnectionId = asText(body.baseConnectionId);
      if (provider === 'apple' && !nonce) throw new Refusal(400, 'A nonce is required.');
      const webOrigin = asText(body.webOrigin);
      if (webOrigin && !isStudioOrigin(webOrigin)) throw new Refusal(400, 'This page is not the Studio.');
      attempts = [
        ...attempts.filter(({ startedAt }) => Date.now() - startedAt < ATTEMPT_LASTS_MS),
        { provider, state, codeChallenge, nonce, accountId, baseConnectionId, webOrigin, startedAt: Date.now() },
      ];
    },

    find,

    /** Takes the operator's answer, and returns the data that leads the browser back to the Studio. */
    answer: (state: string, grant: Grant | undefined): { webOrigin: string; callback: string; outcome: Outcome } => {
      const attempt = attempts.find((one) => one.state === state);
      const callback = attempt && CONSENT_RULES[attempt.provider]?.callback;
      if (!attempt || !callback || attempt.handoff || attempt.error)
        throw new Refusal(400, 'This page has been answered already.');
      const { webOrigin } = attempt;
      if (!grant) {
        attempt.error = callback === 'apple' ? 'user_cancelled_authorize' : 'access_denied';
        if (!webOrigin) forget(attempt);
        return { webOrigin, callback, outcome: { state, error: attempt.error } };
      }
      attempt.handoff = randomBytes(32).toString('base64url');
      attempt.grant = grant;
      return { webOrigin, callback, outcome: { state, handoff: attempt.handoff } };
    },
    /** The outcome, for a page that has missed it. */
    outcomeOf: (state: string, verifier: string) => {
      const attempt = attempts.find((one) => one.state === state);
      if (!attempt?.webOrigin || proofOf(verifier) !== attempt.codeChallenge)
        throw new Refusal(404, 'This sign-in has ended. Please try again.', { code: 'ATTEMPT_UNKNOWN' });
      const { handoff, error } = attempt;
      if (error) return { state, status: 'error', error };
      return handoff ? { state, status: 'complete', handoff } : { state, status: 'pending' };
    },

    /** Works once, and only for the program that started the attempt. */
    redeem: (handoff: string, verifier: string, isWanted: (attempt: Attempt) => boolean) => {
      const attempt = attempts.find((one) => one.handoff !== undefined && one.handoff === handoff);
      return finish(attempt, attempt?.grant, verifier, isWanted);
    },
    /** For a consent on the page of another service, from which the Studio has fetched the grant. */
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
