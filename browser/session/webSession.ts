import { fieldsOf, firstText } from '../../bridge/reading';
import { ApiFailure, normalizeAxiosError, ownStatusOf, statusOf } from '../../host/api/failures';
import type { ServerClients } from '../../host/api/serverClients';
import type { KeptSignIn } from '../../host/auth/accountSession';
import { type IssuedTokens, tokensOf } from '../../host/auth/userRecord';
import { base64Url, randomText } from '../base64Url';
import type { Table } from '../database';

const RECORD_ID = 'primary';
const SCHEMA_VERSION = 1;
const PROOF_VERSION = 'VNWS1';
const RANDOM_TEXT = /^[\w-]{43}$/;
const UNAUTHORIZED = 401;
/** With these answers, the service says that the session is over. */
const OVER = [400, UNAUTHORIZED, 403, 404];
/** Nobody answered, another tab was faster, or the service will be back in a moment. */
const WORTH_ANOTHER_TRY = [0, 409, 503];
const SIGNING = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };

type PublicKey = { kty: string; crv: string; x: string; y: string };
export type BrowserSessionRecord = {
  id: string;
  /** Signs requests. No code can read it. */
  privateKey: CryptoKey;
  publicKeyJwk: PublicKey;
  sessionHandle?: string;
  expiresAt?: string;
};
export type SessionTable = Pick<Table<BrowserSessionRecord>, 'get' | 'put' | 'take'>;

type Given = {
  clients: Pick<ServerClients, 'userAxios' | 'userApiStatus'>;
  table: SessionTable;
  /** The tabs of a browser share one session, and take turns. */
  inTurn: <Value>(work: () => Promise<Value>) => Promise<Value>;
};

const newKey = async (): Promise<BrowserSessionRecord> => {
  const { privateKey, publicKey } = await crypto.subtle.generateKey(SIGNING, false, ['sign', 'verify']);
  const { kty = '', crv = '', x = '', y = '' } = await crypto.subtle.exportKey('jwk', publicKey);
  return { id: RECORD_ID, privateKey, publicKeyJwk: { kty, crv, x, y } };
};

/**
 * Keeps the operator signed in without a refresh token. The token is exchanged at once for a session that only this
 * browser can sign for, with a key that never leaves it.
 */
export const createWebSession = ({ clients, table, inTurn }: Given): KeptSignIn => {
  const post = async (step: string, body: object, token?: string) => {
    const path = `auth/web-session/${step}`;
    return fieldsOf((await clients.userAxios(path, { method: 'POST', isWaitedFor: true, token, body })).data);
  };

  const exchange = async ({ token, refreshToken }: IssuedTokens, isWanted: () => boolean) => {
    const known = await table.get(RECORD_ID);
    const record = known ?? (await newKey());
    const answer = await post('exchange', { refreshToken, publicKeyJwk: record.publicKeyJwk }, token);
    const sessionHandle = firstText(answer.sessionHandle);
    if (Number(answer.schemaVersion) !== SCHEMA_VERSION || !RANDOM_TEXT.test(sessionHandle))
      throw new Error('The server returned an invalid secure Web session.');
    const expiresAt = firstText(answer.expiresAt);
    if (isWanted()) await table.put({ ...record, sessionHandle, ...(expiresAt && { expiresAt }) });
  };

  /** Each challenge can be answered once, so a second attempt requests a new one. */
  const act = async ({ sessionHandle, privateKey }: BrowserSessionRecord, action: 'refresh' | 'logout') => {
    const challenge = await post('challenge', { sessionHandle, action });
    const nonce = firstText(challenge.nonce);
    const isForThis = Number(challenge.schemaVersion) === SCHEMA_VERSION && challenge.action === action;
    if (!isForThis || !RANDOM_TEXT.test(nonce)) throw new Error('The server returned an invalid session challenge.');
    const requestId = randomText();
    const proof = new TextEncoder().encode([PROOF_VERSION, action, sessionHandle, nonce, requestId].join('\n'));
    const signature = base64Url(new Uint8Array(await crypto.subtle.sign(SIGNING, privateKey, proof)));
    return post(action, { sessionHandle, nonce, requestId, signature });
  };

  const renew = async (record: BrowserSessionRecord) =>
    act(record, 'refresh').catch(async (failure) => {
      if (!WORTH_ANOTHER_TRY.includes(statusOf(failure))) throw failure;
      const [random = 0] = crypto.getRandomValues(new Uint8Array(1));
      await new Promise((resolve) => setTimeout(resolve, 50 + (random % 101)));
      return act(record, 'refresh');
    });

  return {
    opened: async () => {},
    keep: async (issued, isWanted) => {
      // A renewal brings no refresh token, because the session stays the same.
      if (issued.refreshToken) await inTurn(() => exchange(issued, isWanted));
    },
    isLocked: () => false,
    renew: () =>
      inTurn(async () => {
        const record = await table.get(RECORD_ID);
        if (!record?.sessionHandle) return undefined;
        try {
          return { status: 200, data: await renew(record) };
        } catch (failure) {
          // Other failures say nothing about the session.
          const status = statusOf(failure);
          if (failure instanceof ApiFailure && OVER.includes(status)) return { status, data: failure.data };
          throw failure;
        }
      }),
    forget: () => {
      // Forget it here before the service is told: if the tab closes in between, the next person must not be signed in.
      // On a full disk the record stays, and the service has to end its session.
      const taken = table.take(RECORD_ID).catch(() => table.get(RECORD_ID).catch(() => undefined));
      return {
        wasKept: true,
        isForgotten: true,
        tellService: async (token) => {
          const record = await taken;
          const [signedOut, revoked] = await Promise.all([
            token ? clients.userApiStatus('auth/logout', { method: 'POST', token }) : undefined,
            record?.sessionHandle
              ? inTurn(() => act(record, 'logout')).then(
                  () => true,
                  (failure) => ownStatusOf(failure) === UNAUTHORIZED,
                )
              : true,
          ]);
          return revoked && (!signedOut || signedOut.status === 200);
        },
      };
    },
    /** Early versions kept the refresh token in the page. */
    migrateLegacy: async (refreshToken) => {
      if ((await table.get(RECORD_ID))?.sessionHandle) return { ok: true, migrated: false, alreadyStored: true };
      const body = { refreshToken, expoPushToken: '', devicePlatform: 'pc' };
      try {
        const issued = tokensOf((await clients.userAxios('auth/refresh', { method: 'POST', body })).data);
        await inTurn(() => exchange(issued, () => true));
        return { ok: true, migrated: true, alreadyStored: false };
      } catch (failure) {
        console.warn(`[auth] an earlier sign-in could not be taken over: ${normalizeAxiosError(failure)}`);
        return { ok: false, migrated: false, unavailable: true };
      }
    },
  };
};
