import type {
  AuthAnswer,
  ClearedSession,
  DesktopUser,
  LegacyMigration,
  SessionTokens,
} from '../../bridge/account/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import { createSignal } from '../../shell/signal';
import { isOwnAnswer, normalizeAxiosError } from '../api/failures';
import type { ApiAnswer } from '../api/http';
import { decodeJwtPayload } from '../api/tokenPayload';
import { accountOfToken, type IssuedTokens, tokensOf, userFromToken } from './userRecord';

/** Too slow, too old a Studio, and too many at once. */
const SAYS_NOTHING_OF_SESSION = [408, 426, 429];

/**
 * Names who was signed in when the service was asked. What it answers is adopted only while that is still so: neither
 * a slow answer nor an old page may bring back somebody who has signed out.
 */
export type SessionClaim = { signIn: number | undefined; startsAnew: boolean; page?: number };

/** What keeps somebody signed in after the end of the program, or of the page. */
export type KeptSignIn = {
  /** Settles when what is kept can be read. */
  opened: () => Promise<unknown>;
  /**
   * Takes what the service has issued. Nothing may be kept once it is no longer wanted: somebody has signed in or out
   * meanwhile. Fails, with a sentence, where nobody can stay signed in.
   */
  keep: (issued: IssuedTokens, isWanted: () => boolean) => Promise<void>;
  /** Somebody is kept, and cannot be read yet. */
  isLocked: () => boolean;
  /** The service's answer to whoever is kept; nothing when that is nobody. */
  renew: () => Promise<ApiAnswer | undefined>;
  /** At once, whatever the service does. Gives the way to tell it. */
  forget: () => {
    wasKept: boolean;
    isForgotten: boolean;
    tellService: (accessToken: string) => Promise<boolean>;
  };
  migrateLegacy: (refreshToken: string) => Promise<LegacyMigration>;
};

type Remembered = { token?: string; user?: DesktopUser | null };

/** Who is signed in on this computer, for every domain of the host. */
export const createAccountSession = (kept: KeptSignIn) => {
  const signedIn = createSignal<[user: DesktopUser]>();
  const signedOut = createSignal();
  let accessToken = '';
  let user: DesktopUser | null = null;
  /** Rises with every change of the above. */
  let generation = 0;
  /** Rises when somebody signs in or out; a renewal leaves it. */
  let signIn = 0;
  /** Rises when a page ends: whom it was signing in would be signed in behind the next one's sign-in screen. */
  let page = 0;
  let refreshInFlight: Promise<AuthAnswer<SessionTokens>> | undefined;
  /** Saying so again would end a sign-in that waits for the system's browser. */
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
    // Whoever is next must not wait for an answer that belongs to somebody else.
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
    const isRefused = status >= 400 && status < 500 && !SAYS_NOTHING_OF_SESSION.includes(status);
    const authInvalid = isRefused && isOwnAnswer(data);
    if (authInvalid) leave();
    const { message, title } = fieldsOf(data);
    return { ok: false, status, authInvalid, message: firstText(message, title) || 'Refresh failed.' };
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

  /** False when the claim no longer holds; nothing is changed then. */
  const rememberAuthSession = (claim: SessionClaim, given: Remembered): boolean => {
    if (!isHeld(claim)) return false;
    if (claim.startsAnew) changeAccount();
    remember(given);
    return true;
  };

  return {
    getAccessToken: () => accessToken,
    getUser: () => user,
    /** Nothing while nobody is signed in. */
    signedInId: (): string | undefined => user?.id,
    /** Without asking the service, whose answer may take half a minute. Nothing once its token has run out. */
    sessionInHand: (): AuthAnswer<SessionTokens> | undefined => {
      const expiresAt = Number(decodeJwtPayload(accessToken)?.exp) * 1000;
      return accessToken && user && expiresAt > Date.now()
        ? { ok: true, status: 200, token: accessToken, user }
        : undefined;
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
    rememberAuthSession,
    /** The same for an answer with which somebody can stay signed in. */
    adoptIssued: async (claim: SessionClaim, issued: IssuedTokens, owner: DesktopUser | null): Promise<boolean> => {
      if (!isHeld(claim)) return false;
      // What an earlier account has left behind would bring that account back.
      if (claim.startsAnew) kept.forget();
      if (issued.refreshToken) await kept.keep(issued, () => isHeld(claim));
      return rememberAuthSession(claim, { token: issued.token, user: owner });
    },
    /** Gives what was there, and the way to tell the service. */
    leave,
    /** Renews the session with what is kept. Everybody who asks meanwhile gets the same answer. */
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
    /** The token that a page gives wins: it may have renewed it a moment ago. */
    tokenFromPayload: (payload: unknown): string => {
      const given = fieldsOf(payload);
      return firstText(given.token, given.userToken) || accessToken;
    },
    onSignedIn: signedIn.listen,
    /** Also once it is known at a start that nobody is signed in. */
    onSignedOut: signedOut.listen,
  };
};
export type AccountSession = ReturnType<typeof createAccountSession>;
