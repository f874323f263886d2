import { createHash, randomBytes } from 'node:crypto';

/** What binds a consent page, the link that comes back and the redemption to each other. */
export type OAuthAttempt = {
  state: string;
  /** Never leaves this process before the redemption. */
  verifier: string;
  /** What the relay gets beforehand, to check the verifier with. */
  proofChallenge: string;
};

/** The service tells the Studio's attempts from those of the phone by this beginning. */
const STUDIO_STATE_PREFIX = 'studio.';

const sha256 = (text: string) => createHash('sha256').update(text);
const withProof = (state: string): OAuthAttempt => {
  const verifier = randomBytes(48).toString('base64url');
  return { state, verifier, proofChallenge: sha256(verifier).digest('base64url') };
};

export const createOAuthAttempt = (label: string): OAuthAttempt =>
  withProof(`${STUDIO_STATE_PREFIX}${label}:${randomBytes(24).toString('base64url')}`);

/** The nonce binds the identity token to this request, so it must tell nothing about the state. */
export const createAppleAuthAttempt = (): OAuthAttempt & { nonce: string } => ({
  ...withProof(`${STUDIO_STATE_PREFIX}desktop-apple-login:${randomBytes(32).toString('hex')}`),
  nonce: randomBytes(32).toString('hex'),
});

export type ChallengeKind = 'none' | 'proof' | 'hex';
/** As the provider wants it in its own request; one of them reads hexadecimal digits. */
export const providerChallenge = ({ verifier, proofChallenge }: OAuthAttempt, kind: ChallengeKind): string =>
  ({ none: '', proof: proofChallenge, hex: sha256(verifier).digest('hex') })[kind];
