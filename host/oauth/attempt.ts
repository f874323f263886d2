import { createHash, randomBytes } from 'node:crypto';

/** Links the consent page, the returning link and the final request of one sign-in. */
export type OAuthAttempt = {
  state: string;
  /** Stays in this process until the final request. */
  verifier: string;
  /** Sent to the relay in advance, so that it can check the verifier later. */
  proofChallenge: string;
};

/** This prefix tells the service that the attempt comes from the Studio and not from the phone app. */
const STUDIO_STATE_PREFIX = 'studio.';

const sha256 = (text: string) => createHash('sha256').update(text);
const withProof = (state: string): OAuthAttempt => {
  const verifier = randomBytes(48).toString('base64url');
  return { state, verifier, proofChallenge: sha256(verifier).digest('base64url') };
};

export const createOAuthAttempt = (label: string): OAuthAttempt =>
  withProof(`${STUDIO_STATE_PREFIX}${label}:${randomBytes(24).toString('base64url')}`);

/** The nonce ties the identity token to this request. It is visible to others, so it must not reveal the state. */
export const createAppleAuthAttempt = (): OAuthAttempt & { nonce: string } => ({
  ...withProof(`${STUDIO_STATE_PREFIX}desktop-apple-login:${randomBytes(32).toString('hex')}`),
  nonce: randomBytes(32).toString('hex'),
});

export type ChallengeKind = 'none' | 'proof' | 'hex';
/** The challenge in the form that the provider expects. One of them uses hexadecimal digits. */
export const providerChallenge = ({ verifier, proofChallenge }: OAuthAttempt, kind: ChallengeKind): string =>
  ({ none: '', proof: proofChallenge, hex: sha256(verifier).digest('hex') })[kind];
