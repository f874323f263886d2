import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { SessionTokenManager } from '../../features/auth/session/sessionTokenManager';
import {
  type AccountUser,
  decodeJwtUser,
  normalizeVarNeloUser,
  type StudioSession,
} from '../../features/auth/session/studioSession';
import { createStore, type Store } from '../../store';
import { createArea, type StudioState } from '../runtime';
import { watermarkDraftOf } from '../watermark';
import { type RefreshResult, refreshAllSessionData, type StepResult } from './refreshSessionData';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  tokens: SessionTokenManager;
  session: () => StudioSession;
  addLog: (line: string) => void;
  onAuthInvalid: () => void;
  onSessionUpdate: (session: StudioSession) => void;
  /** Refreshes the connected platform accounts, which also need the token. */
  refreshPlatforms: (token: string) => Promise<boolean>;
};

type Renewed = { token: string; user?: unknown };

/** A new email address that is not confirmed yet. */
export type PendingEmail = {
  email: string;
  /** When the code was sent. Undefined if it could not be sent. */
  sentAt?: number;
};

const LOOK_EVERY_MS = 30_000;
/** A gateway that restarts may refuse everything for a moment. Three refusals in a row last longer. */
const REFUSAL_PASSES_WITHIN_MS = 50_000;
/** A refusal this soon after a renewal has another reason than the token. */
const RENEWED_LATELY_MS = 60_000;

/** Renews the sign-in, the profile and the platform accounts while the Studio is open. */
export const createAccountRefresh = (given: Given) => {
  const { store, bridge, tokens, addLog } = given;
  let running: Promise<RefreshResult> | undefined;
  let renewedAt = Number.NEGATIVE_INFINITY;
  let refusedToken = '';
  /** When the service began to refuse the renewal without a reason. Any other answer ends that. */
  let refusedSince: number | undefined;
  /** The service goes on refusing. Nobody is signed out, because the answer may come from the network. */
  const isRefused = createStore(false);

  const noteRefusal = (refused: boolean) => {
    refusedSince = refused ? (refusedSince ?? performance.now()) : undefined;
    if (refusedSince !== undefined && performance.now() - refusedSince >= REFUSAL_PASSES_WITHIN_MS)
      isRefused.update(() => true);
  };

  const tokenInHand = (offered = '') => {
    const token = offered || tokens.getToken() || given.session().token;
    if (tokens.getToken() !== token) tokens.setSession(token, given.session().user);
    return token;
  };

  const adopt = ({ token, user }: Renewed) => {
    const known = user ? normalizeVarNeloUser(user) : (decodeJwtUser(token) ?? given.session().user);
    store.update((state) => ({ ...state, user: known, watermarkDraft: watermarkDraftOf(known, state.watermarkDraft) }));
    given.onSessionUpdate({ token, user: known });
  };

  /** Takes the service's answer to a change of the account. */
  const updateSessionUser = ({ token, user }: Renewed) => {
    tokens.setSession(token, user as AccountUser | undefined);
    adopt({ token, user });
  };

  const refreshSession = async (): Promise<StepResult> => {
    const token = tokenInHand();
    if (!bridge.auth?.refreshSession) return { ok: Boolean(token), token };
    const answer = await bridge.auth.refreshSession().catch(() => undefined);
    // If somebody signed in or out during the request, keep the new session.
    if (tokens.getToken() !== token) return { ok: true, token: tokens.getToken() };
    noteRefusal(answer?.ok === false && answer.wasRefused === true && !answer.authInvalid && !answer.isFromNetwork);
    if (answer?.ok && answer.token) {
      renewedAt = performance.now();
      isRefused.update(() => false);
      tokens.setSession(answer.token, answer.user);
      adopt({ token: answer.token, user: answer.user });
      addLog('[refresh] authentication session renewed');
      return { ok: true, token: answer.token };
    }
    // The session also ends if the token was refused and there is nothing to renew it with.
    if (answer && !answer.ok && (answer.authInvalid || (answer.noSession && token === refusedToken))) {
      addLog('[refresh] refresh token was rejected; signing out');
      isRefused.update(() => false);
      given.onAuthInvalid();
      return { ok: false, token: '' };
    }
    const isUsable = ['valid', 'near-expiry'].includes(tokens.classify());
    addLog(
      `[refresh] authentication refresh was temporarily unavailable; ${
        isUsable ? 'continuing with the current access token' : 'no usable access token remains'
      }`,
    );
    return { ok: false, token: isUsable ? token : '' };
  };

  const refreshProfile = async (offered: string): Promise<StepResult> => {
    const token = tokenInHand(offered);
    const answer = await tokens.forceRefresh();
    if (answer.status === 'renewed') {
      adopt(answer);
      addLog('[user] profile and subscription refreshed');
      return { ok: true, token: answer.token };
    }
    if (answer.status === 'logout') {
      addLog('[user] the service refused the access token.');
      void renewRefused();
      return { ok: false, token: '' };
    }
    if (answer.status === 'kept-transient')
      addLog(`[user] could not reach the server; session kept, will retry. ${answer.reason}`.trim());
    return { ok: answer.status === 'valid', token: tokens.getToken() || token };
  };

  const refreshAll = ({ authAlreadyHandled = false } = {}): Promise<RefreshResult> => {
    const steps = { refreshSession, refreshProfile, refreshPlatforms: given.refreshPlatforms };
    const authenticatedSession = authAlreadyHandled ? { ok: true, token: tokenInHand() } : undefined;
    running ??= refreshAllSessionData(steps, { authenticatedSession }).finally(() => {
      running = undefined;
    });
    return running;
  };

  /**
   * Call this after the service has refused a call because of the token. Often only the token is too old. The session
   * ends only if the renewal is refused as well.
   */
  const renewRefused = async (): Promise<void> => {
    if (performance.now() - renewedAt < RENEWED_LATELY_MS) return;
    refusedToken = tokenInHand();
    const { ok, token } = await refreshSession();
    await running;
    if (ok && token) await refreshAll({ authAlreadyHandled: true });
  };

  /** Renews the token in time. With an expired one, a long broadcast could not be changed, recovered or ended. */
  const timer = setInterval(() => {
    const isDue = ['near-expiry', 'expired'].includes(tokens.classify());
    if (isDue || refusedSince !== undefined || isRefused.getState()) refreshSession();
  }, LOOK_EVERY_MS);

  return {
    refreshAll,
    renewRefused,
    updateSessionUser,
    /** Refreshes the profile without the platforms, which may take half a minute to answer. */
    refreshUserProfile: (): Promise<StepResult> => refreshProfile(''),
    pendingEmail: createStore<PendingEmail | undefined>(undefined),
    isRefused,
    dispose: () => clearInterval(timer),
  };
};
type Account = ReturnType<typeof createAccountRefresh>;
export const useAccount = createArea<
  Pick<Account, 'pendingEmail' | 'isRefused'> & { actions: Omit<Account, 'dispose' | 'pendingEmail' | 'isRefused'> }
>('account');
