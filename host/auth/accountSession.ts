import type {
  AuthAnswer,
  ClearedSession,
  DesktopUser,
  LegacyMigration,
  SessionTokens,
} from '../../bridge/account/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import { createSignal } from '../../shell/signal';
import { isAboutServerKey, isOwnAnswer, normalizeAxiosError } from '../api/failures';
import type { ApiAnswer } from '../api/http';
import { decodeJwtPayload } from '../api/tokenPayload';
import { accountOfToken, type IssuedTokens, tokensOf, userFromToken } from './userRecord';

/** Timeout, outdated Studio, and too many requests. None of them says anything about the session. */
const SAYS_NOTHING_OF_SESSION = [408, 426, 429];

/**
 * Remembers who was signed in when a request was sent. Its answer is used only if that has not changed. Otherwise a
 * slow answer, or an old page, could sign somebody in again who has signed out.
 */
export type SessionClaim = { signIn: number | undefined; startsAnew: boolean; page?: number };

/** Keeps somebody signed in after the program or the page has ended. */
export type KeptSignIn = {
  /** Resolves when the stored sign-in can be read. */
  opened: () => Promise<unknown>;
  /**
   * Stores the tokens that the service has issued. Stores nothing if `isWanted` is false by then, because somebody has
   * signed in or out meanwhile. Throws, with a message for the operator, when nobody can stay signed in here.
   */
  keep: (issued: IssuedTokens, isWanted: () => boolean) => Promise<void>;
  /** A sign-in is stored, but cannot be read yet. */
  isLocked: () => boolean;
  /** Renews the stored sign-in. `undefined` when there is none. */
  renew: () => Promise<ApiAnswer | undefined>;
  /** Forgets the sign-in immediately. `tellService` then ends it at the service, too. */
  forget: () => {
    wasKept: boolean;
    isForgotten: boolean;
    tellService: (accessToken: string) => Promise<boolean>;
  };
  migrateLegacy: (refreshToken: string) => Promise<LegacyMigration>;
};

type Remembered = { token?: string; user?: DesktopUser | null };

/** Knows who is signed in on this computer, for every domain of the host. */
export const createAccountSession = (kept: KeptSignIn) => {
  const signedIn = createSignal<[user: DesktopUser]>();
  const signedOut = createSignal();
  let accessToken = '';
  let user: DesktopUser | null = null;
  /** Rises with every change of the token or the user. */
  let generation = 0;
  /** Rises when somebody signs in or out, but not when the session is renewed. */
  let signIn = 0;
  /** Rises when a page ends. A sign-in that it has started must not complete behind the next page's sign-in screen. */
  let page = 0;
  let refreshInFlight: Promise<AuthAnswer<SessionTokens>> | undefined;
  /** Prevents a second `onSignedOut`, which would cancel a sign-in that is waiting for the browser. */
  let isKnownToBeNobody = false;

  const isOfThisSession = (token: string): boolean => {
    if (!token) return false;
    return token === accessToken || (Boolean(user?.id) && accountOfToken(token).id === user?.id);
  };
  const isHeld = (claim: SessionClaim) => claim.signIn === signIn && (!claim.startsAnew || claim.page === page);

  const remember = (given: Remembered) => {
    if (given.token) accessToken = given.token;
    if (given.user) user = given.user;
    generation++;
    if (!given.user) return;
    isKnownToBeNobody = false;
    signedIn.emit(given.user);
  };
  const tellSignedOut = () => {
    isKnownToBeNobody = true;
    signedOut.emit();
  };

  const changeAccount = () => {
    signIn++;
    generation++;
    accessToken = '';
    user = null;
    // The next person must not get an answer that belongs to the previous one.
    refreshInFlight = undefined;
  };

  const leave = () => {
    const had = { accessToken: accessToken !== '', user: user !== null };
    changeAccount();
    const { wasKept, isForgotten, tellService } = kept.forget();
    tellSignedOut();
    const cleared: ClearedSession = { ...had, refreshToken: wasKept, persistedRefreshToken: isForgotten };
    return { cleared, tellService };
  };

  const renewed = async ({ status, data }: ApiAnswer, isWanted: () => boolean): Promise<AuthAnswer<SessionTokens>> => {
    if (status === 200) {
      const issued = tokensOf(data);
      if (!issued.token) return { ok: false, status, message: 'Refresh returned no token.' };
      await kept.keep(issued, isWanted);
      if (!isWanted()) return { ok: false, stale: true };
      const owner = userFromToken(issued.token);
      remember({ token: issued.token, user: owner });
      return { ok: true, status, token: issued.token, user: owner };
    }
    const saysNothing = SAYS_NOTHING_OF_SESSION.includes(status) || isAboutServerKey(data);
    const wasRefused = status >= 400 && status < 500 && !saysNothing;
    const authInvalid = wasRefused && isOwnAnswer(data);
    if (authInvalid) leave();
    const { message: words, title } = fieldsOf(data);
    const message = firstText(words, title) || 'Refresh failed.';
    return { ok: false, status, authInvalid, wasRefused, isFromNetwork: data === undefined, message };
  };

  const refresh = async (): Promise<AuthAnswer<SessionTokens>> => {
    await kept.opened();
    const asked = generation;
    const isWanted = () => generation === asked;
    try {
      const answer = await kept.renew();
      if (!answer) {
        if (!isKnownToBeNobody && !kept.isLocked()) tellSignedOut();
        return { ok: false, noSession: true, message: 'No saved session.' };
      }
      return isWanted() ? await renewed(answer, isWanted) : { ok: false, stale: true };
    } catch (failure) {
      return { ok: false, message: normalizeAxiosError(failure, 'Refresh failed.') };
    }
  };

  /** False, without any change, when the claim is no longer valid. */
  const rememberAuthSession = (claim: SessionClaim, given: Remembered): boolean => {
    if (!isHeld(claim)) return false;
    if (claim.startsAnew) changeAccount();
    remember(given);
    return true;
  };

  return {
    getAccessToken: () => accessToken,
    getUser: () => user,
    /** `undefined` while nobody is signed in. */
    signedInId: (): string | undefined => user?.id,
    /** Answers without asking the service, which may take half a minute. */
    sessionInHand: ({ mayBeExpired = false } = {}): AuthAnswer<SessionTokens> | undefined => {
      const expiresAt = Number(decodeJwtPayload(accessToken)?.exp) * 1000;
      return accessToken && user && (mayBeExpired || expiresAt > Date.now())
        ? { ok: true, status: 200, token: accessToken, user }
        : undefined;
    },
    /** Call it before a request that signs somebody in. */
    claimSignIn: (): SessionClaim => ({ signIn, startsAnew: true, page }),
    pageEnded: () => {
      page++;
    },
    /** Call it before a request that renews or changes the session of this token. */
    claimSession: (token: string): SessionClaim => ({
      signIn: isOfThisSession(token) ? signIn : undefined,
      startsAnew: false,
    }),
    rememberAuthSession,
    /** Like `rememberAuthSession`, for an answer whose refresh token keeps somebody signed in. */
    adoptIssued: async (claim: SessionClaim, issued: IssuedTokens, owner: DesktopUser | null): Promise<boolean> => {
      if (!isHeld(claim)) return false;
      // A credential that an earlier account has left would bring that account back.
      if (claim.startsAnew) kept.forget();
      if (issued.refreshToken) await kept.keep(issued, () => isHeld(claim));
      return rememberAuthSession(claim, { token: issued.token, user: owner });
    },
    /** Signs out on this computer. Returns what was cleared, and a function that tells the service. */
    leave,
    /** Renews the session with the stored credential. Concurrent callers get the same answer. */
    refreshDesktopAuthSession: (): Promise<AuthAnswer<SessionTokens>> => {
      if (refreshInFlight) return refreshInFlight;
      const flight = refresh().finally(() => {
        if (refreshInFlight === flight) refreshInFlight = undefined;
      });
      refreshInFlight = flight;
      return flight;
    },
    migrateLegacy: async (refreshToken: string): Promise<LegacyMigration> => {
      const migration = await kept.migrateLegacy(refreshToken);
      if (migration.ok) generation++;
      return migration;
    },
    /** The page's token takes precedence, because the page may have just renewed it. */
    tokenFromPayload: (payload: unknown): string => {
      const given = fieldsOf(payload);
      return firstText(given.token, given.userToken) || accessToken;
    },
    onSignedIn: signedIn.listen,
    /** Also emitted when a start finds that nobody is signed in. */
    onSignedOut: signedOut.listen,
  };
};
export type AccountSession = ReturnType<typeof createAccountSession>;
