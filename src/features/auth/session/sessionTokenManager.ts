import { classifyAccessToken, type ExpiryThresholds, type TokenClass } from './accessToken';
import type { AccountUser } from './studioSession';

/** The answer of the host to a renewal. */
export type RefreshResult = {
  ok: boolean;
  token?: string;
  user?: AccountUser | null;
  authInvalid?: boolean;
  transient?: boolean;
  message?: string;
};
export type RefreshOutcome = 'renewed' | 'auth-invalid' | 'transient';

/** `valid`: somebody has signed in or out during the renewal, and `token` belongs to the new session. */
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

/** Holds the page's access token and renews it. It never signs anybody out itself, because the Studio may be on air. */
export const createSessionTokenManager = ({ refresh, config = {}, now = Date.now }: Given) => {
  let token = '';
  let user: AccountUser | null = null;
  let generation = 0;
  let renewal: Promise<RefreshAnswer> | undefined;

  const renew = async (): Promise<RefreshAnswer> => {
    const startedIn = generation;
    const result = await refresh(token).catch(() => TRANSIENT);
    // This answer belongs to a session that is over. Using it would bring the old account back.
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
    /** Undefined keeps the present user, null removes it. */
    setSession: (nextToken: string | null | undefined, nextUser?: AccountUser | null) => {
      token = nextToken || '';
      if (nextUser !== undefined) user = nextUser;
      generation += 1;
    },
    getToken: () => token,
    classify: (at = now()): TokenClass => classifyAccessToken(token, at, config),
    /** Calls during a renewal share its answer. */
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
