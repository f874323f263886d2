import { classifyAccessToken, type ExpiryThresholds, type TokenClass } from './accessToken';
import type { AccountUser } from './studioSession';

/** What a renewal may come back with; only some of it is there. */
export type RefreshResult = {
  ok: boolean;
  token?: string;
  user?: AccountUser | null;
  authInvalid?: boolean;
  transient?: boolean;
  message?: string;
};
export type RefreshOutcome = 'renewed' | 'auth-invalid' | 'transient';

/** `valid`: somebody else has signed in or out meanwhile, and the token is theirs. */
export type RefreshAnswer =
  | { status: 'renewed'; token: string; user: AccountUser | null }
  | { status: 'logout'; token: ''; reason: string }
  | { status: 'kept-transient'; token: string; reason: string }
  | { status: 'valid'; token: string };

type Given = {
  refresh: (token: string) => Promise<RefreshResult>;
  config?: Partial<ExpiryThresholds>;
  now?: () => number;
};

const TRANSIENT: RefreshResult = { ok: false, transient: true };

export const classifyRefreshResult = ({ ok, token, authInvalid }: RefreshResult): RefreshOutcome => {
  if (ok && token) return 'renewed';
  return authInvalid ? 'auth-invalid' : 'transient';
};

/**
 * The page's one place for the access token. It reports what a renewal came to and never signs anybody out itself: on
 * air, that is for the Studio to decide.
 */
export const createSessionTokenManager = ({ refresh, config = {}, now = Date.now }: Given) => {
  let token = '';
  let user: AccountUser | null = null;
  let generation = 0;
  let renewal: Promise<RefreshAnswer> | undefined;

  const renew = async (): Promise<RefreshAnswer> => {
    const startedIn = generation;
    const result = await refresh(token).catch(() => TRANSIENT);
    // The answer belongs to a session that is over. Taking it would bring the old account back.
    if (generation !== startedIn) return { status: 'valid', token };
    const outcome = classifyRefreshResult(result);
    if (outcome === 'auth-invalid') return { status: 'logout', token: '', reason: result.message || 'session invalid' };
    if (outcome === 'transient')
      return { status: 'kept-transient', token, reason: result.message || 'temporary network/server failure' };
    token = result.token ?? '';
    user = result.user ?? user;
    generation += 1;
    return { status: 'renewed', token, user };
  };

  return {
    /** A user that is left out stays as it was; null forgets it. */
    setSession: (nextToken: string | null | undefined, nextUser?: AccountUser | null) => {
      token = nextToken || '';
      if (nextUser !== undefined) user = nextUser;
      generation += 1;
    },
    getToken: () => token,
    classify: (at = now()): TokenClass => classifyAccessToken(token, at, config),
    /** Everybody who asks during a renewal gets its one answer. */
    forceRefresh: (): Promise<RefreshAnswer> => {
      renewal ??= renew().finally(() => {
        renewal = undefined;
      });
      return renewal;
    },
  };
};
export type SessionTokenManager = ReturnType<typeof createSessionTokenManager>;

let manager: SessionTokenManager | undefined;

export const getSessionTokenManager = (): SessionTokenManager => {
  manager ??= createSessionTokenManager({
    refresh: async (token) => (await window.varnelo?.user?.refresh?.({ token })) ?? TRANSIENT,
  });
  return manager;
};
