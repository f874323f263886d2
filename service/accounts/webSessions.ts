/*
 * Lets a browser renew or end its sign-in by a signature instead of a refresh token. An exchange
 * first binds the browser's public key and a new handle to an existing sign-in. After that, each
 * refresh or logout takes two calls: one fetches a nonce for the action, the other returns it
 * signed. Open challenges live in memory and are lost on a restart, while handle and key are
 * stored with the sign-in.
 */
import { createPublicKey, type KeyObject, randomBytes, verify } from 'node:crypto';
import { asFields, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { BrowserKey } from './accounts';
import type { SignedIn, SignIns, Tokens } from './signIns';

const SCHEMA_VERSION = 1;
const PROOF_VERSION = 'VNWS1';
const CHALLENGE_LASTS_MS = 60_000;
/**
 * The length of 32 bytes in base64url without padding: 256 bits at 6 per character need 43.
 */
const RANDOM_TEXT = /^[\w-]{43}$/;
const ACTIONS = ['refresh', 'logout'];

const randomText = (): string => randomBytes(32).toString('base64url');

const publicKeyOf = ({ x, y }: BrowserKey): KeyObject =>
  createPublicKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', x, y } });

/**
 * Importing the key is the test of it, since Node throws on unusable coordinates. Only x and y are
 * returned, so nothing else that the browser sent is stored.
 */
const readKey = (given: unknown): BrowserKey => {
  const { kty, crv, x, y } = asFields(given);
  const key = { x: asText(x), y: asText(y) };
  try {
    if (kty === 'EC' && crv === 'P-256' && publicKeyOf(key)) return key;
  } catch {
    // The point is not on the curve.
  }
  throw new Refusal(400, 'This browser has sent no usable key.', { code: 'KEY_NOT_USABLE' });
};

type Challenge = { sessionHandle: string; action: string; expiresAt: number };

/**
 * Sign-ins of browsers, which keep no refresh token: a page signs a challenge with a key that never leaves its browser.
 * Each challenge is good for one answer.
 */
export const createWebSessions = (signIns: SignIns) => {
  const challenges = new Map<string, Challenge>();

  const find = (sessionHandle: string): SignedIn => {
    // A malformed handle gets the same answer as an unknown one.
    const found = RANDOM_TEXT.test(sessionHandle) ? signIns.findByHandle(sessionHandle) : undefined;
    if (!found) throw signIns.expired();
    return found;
  };

  /** Returns the sign-in that has signed this action, and refuses all others. */
  const prove = (action: string, { body }: { body: Fields }): SignedIn => {
    const [sessionHandle, nonce, requestId] = [body.sessionHandle, body.nonce, body.requestId].map(asText);
    const signedIn = find(sessionHandle ?? '');
    const challenge = challenges.get(nonce ?? '');
    // Deleted before the checks, so an answer with a wrong action or signature uses up the nonce
    // as well.
    challenges.delete(nonce ?? '');
    const isOpen = challenge && challenge.expiresAt > Date.now() && challenge.sessionHandle === sessionHandle;
    if (!isOpen || challenge.action !== action)
      throw new Refusal(409, 'This challenge is no longer valid. Please try again.', { code: 'CHALLENGE_USED' });

    // The page must sign exactly these five values in this order, separated by line feeds.
    const proof = Buffer.from([PROOF_VERSION, action, sessionHandle, nonce, requestId].join('\n'));
    const signature = Buffer.from(asText(body.signature), 'base64url');
    const key = signedIn.signIn.browser && publicKeyOf(signedIn.signIn.browser.key);
    // Web Crypto writes an ECDSA signature as r and s side by side, while Node expects DER unless
    // told otherwise.
    const isSigned = key && verify('sha256', proof, { key, dsaEncoding: 'ieee-p1363' }, signature);
    if (!isSigned || !RANDOM_TEXT.test(requestId ?? '')) throw signIns.expired();
    return signedIn;
  };

  return {
    /** Makes the refresh token invalid. */
    exchange: (signedIn: SignedIn, body: Fields) => {
      const sessionHandle = randomText();
      // The key is read before bindToBrowser runs, so an unusable key leaves the refresh token
      // valid.
      signIns.bindToBrowser(signedIn, asText(body.refreshToken), {
        handle: sessionHandle,
        key: readKey(body.publicKeyJwk),
      });
      return { schemaVersion: SCHEMA_VERSION, sessionHandle };
    },
    challenge: (body: Fields) => {
      const sessionHandle = asText(body.sessionHandle);
      const action = asText(body.action);
      if (!ACTIONS.includes(action)) throw new Refusal(400, 'There is no such action.');
      find(sessionHandle);
      const now = Date.now();
      // Challenges that nobody answered are cleared here, or they would pile up.
      for (const [nonce, { expiresAt }] of challenges) if (expiresAt < now) challenges.delete(nonce);
      const nonce = randomText();
      challenges.set(nonce, { sessionHandle, action, expiresAt: now + CHALLENGE_LASTS_MS });
      return { schemaVersion: SCHEMA_VERSION, action, nonce };
    },
    refresh: (call: { body: Fields }): Pick<Tokens, 'accessToken'> => {
      const signedIn = prove('refresh', call);
      // Renewing restarts the 90 days after which an unused sign-in is dropped. If the disk fails,
      // the browser still gets its access token.
      return { accessToken: signIns.accessToken(signIns.renewed(signedIn)) };
    },
    logout: (call: { body: Fields }) => {
      signIns.end(prove('logout', call).signIn.id);
      return { ok: true };
    },
  };
};
