import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { AuthAnswer, ClearedSession, DesktopUser, LegacyMigration, SessionTokens } from '../../bridge/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import { createSignal } from '../../shell/index';
import { isOwnAnswer } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import { decodeJwtPayload } from '../api/tokenPayload';
import type { ProductionLog } from '../logging/productionLog';
import { createSecureRefreshTokenStore, type SecretCipher } from './credentialStore';
import { createDesktopAuthSession, type Remembered } from './desktopAuthSession';
import { accountOfToken, tokensOf, userFromToken } from './userRecord';

/** Long enough to type the password of a locked keyring, short enough not to keep anybody from signing in. */
const SECRETS_WITHIN_MS = 20_000;

/**
 * Names who was signed in when the service was asked. What it answers is adopted only while that is still so: neither
 * a slow answer nor an old page may bring back somebody who has signed out.
 */
export type SessionClaim = { signIn: number | undefined; startsAnew: boolean; page?: number };

type Given = {
  profileFolder: string;
  /** `opened` settles when the secret service has answered; that may take as long as a person needs. */
  secrets: SecretCipher & { opened: Promise<boolean> };
  userApiStatus: ServerClients['userApiStatus'];
  log: ProductionLog;
};

/** Who is signed in on this computer, for every domain of the host. */
export const createAccountSession = ({ profileFolder, secrets, userApiStatus, log }: Given) => {
  const store = createSecureRefreshTokenStore({ filePath: join(profileFolder, 'auth-session.v1'), cipher: secrets });
  const session = createDesktopAuthSession({ refreshTokenStore: store });
  const signedIn = createSignal<[user: DesktopUser]>();
  const signedOut = createSignal();
  /** Rises when somebody signs in or out; a renewal leaves it. */
  let signIn = 0;
  /** Rises when a page ends: whom it was signing in would be signed in behind the next one's sign-in screen. */
  let page = 0;
  let refreshInFlight: Promise<AuthAnswer<SessionTokens>> | undefined;

  secrets.opened.then((available) => {
    if (available) session.persist();
  });
  const secretsOpened = () => Promise.race([secrets.opened, sleep(SECRETS_WITHIN_MS, false, { ref: false })]);

  const isOfThisSession = (token: string): boolean => {
    if (!token) return false;
    const account = session.getUser()?.id;
    return token === session.getAccessToken() || (Boolean(account) && accountOfToken(token).id === account);
  };

  const remember = (given: Remembered) => {
    const { refreshPersisted } = session.remember(given);
    if (given.user) signedIn.emit(given.user);
    if (given.refreshToken && !refreshPersisted)
      log.warn('auth', 'refresh credential could not be persisted with OS encryption');
  };

  const changeAccount = () => {
    signIn++;
    // Whoever is next must not wait for an answer that belongs to somebody else.
    refreshInFlight = undefined;
  };

  const clearAuthSession = (): ClearedSession => {
    changeAccount();
    const cleared = session.clear();
    signedOut.emit();
    return cleared;
  };

  const refresh = async (): Promise<AuthAnswer<SessionTokens>> => {
    if (store.exists()) await secretsOpened();
    const refreshToken = session.getRefreshToken();
    if (!refreshToken) {
      // A credential that cannot be read yet still belongs to somebody.
      if (!store.exists()) signedOut.emit();
      return { ok: false, noSession: true, message: 'No saved session.' };
    }
    if (!session.getRefreshRequestId() && !session.setRefreshRequestId(randomUUID()).ok)
      return { ok: false, message: 'Could not securely prepare the session refresh.' };

    const generation = session.generation();
    const { status, data } = await userApiStatus('auth/refresh', {
      method: 'POST',
      body: { refreshToken, refreshRequestId: session.getRefreshRequestId(), expoPushToken: '' },
    });
    if (session.generation() !== generation) return { ok: false, stale: true };

    if (status === 200) {
      const issued = tokensOf(data);
      if (!issued.token) return { ok: false, status, message: 'Refresh returned no token.' };
      const user = userFromToken(issued.token);
      remember({ token: issued.token, refreshToken: issued.refreshToken || refreshToken, user });
      return { ok: true, status, token: issued.token, user };
    }
    const isRefused = status >= 400 && status < 500 && status !== 408 && status !== 429;
    const authInvalid = isRefused && isOwnAnswer(data);
    if (authInvalid) clearAuthSession();
    const { message, title } = fieldsOf(data);
    return { ok: false, status, authInvalid, message: firstText(message, title) || 'Refresh failed.' };
  };

  return {
    getAccessToken: session.getAccessToken,
    getRefreshToken: session.getRefreshToken,
    getUser: session.getUser,
    /** Nothing while nobody is signed in. */
    signedInId: (): string | undefined => session.getUser()?.id,
    /** Without asking the service, whose answer may take half a minute. Nothing once its token has run out. */
    sessionInHand: (): AuthAnswer<SessionTokens> | undefined => {
      const [token, user] = [session.getAccessToken(), session.getUser()];
      const expiresAt = Number(decodeJwtPayload(token)?.exp) * 1000;
      return token && user && expiresAt > Date.now() ? { ok: true, status: 200, token, user } : undefined;
    },
    /** For an answer that signs somebody in. */
    claimSignIn: (): SessionClaim => ({ signIn, startsAnew: true, page }),
    pageEnded: () => {
      page++;
    },
    /** For an answer that renews or changes the session to which this token belongs. */
    claimSession: (token: string): SessionClaim => ({
      signIn: isOfThisSession(token) ? signIn : undefined,
      startsAnew: false,
    }),
    /** False when the claim no longer holds; nothing is changed then. */
    rememberAuthSession: (claim: SessionClaim, given: Remembered): boolean => {
      if (claim.signIn !== signIn || (claim.startsAnew && claim.page !== page)) return false;
      if (claim.startsAnew) {
        // A credential that an earlier account has left behind would bring that account back.
        session.clear();
        changeAccount();
      }
      remember(given);
      return true;
    },
    clearAuthSession,
    /** Renews the session with the stored credential. Everybody who asks meanwhile gets the same answer. */
    refreshDesktopAuthSession: (): Promise<AuthAnswer<SessionTokens>> => {
      if (refreshInFlight) return refreshInFlight;
      const flight = refresh().finally(() => {
        if (refreshInFlight === flight) refreshInFlight = undefined;
      });
      refreshInFlight = flight;
      return flight;
    },
    migrateLegacy: async (refreshToken: string): Promise<LegacyMigration> => {
      await secretsOpened();
      return session.migrateLegacy(refreshToken);
    },
    /** The token that a page gives wins: it may have renewed it a moment ago. */
    tokenFromPayload: (payload: unknown): string => {
      const { token, userToken } = fieldsOf(payload);
      return firstText(token, userToken) || session.getAccessToken();
    },
    onSignedIn: signedIn.listen,
    /** Also once it is known at a start that nobody is signed in. */
    onSignedOut: signedOut.listen,
  };
};
export type AccountSession = ReturnType<typeof createAccountSession>;
