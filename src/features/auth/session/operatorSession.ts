import type { AuthAnswer, RestoredSession } from '../../../../bridge/account/auth';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createStore, patch } from '../../../store';
import { resolveRegistrationGate } from './registrationGate';
import type { SessionTokenManager } from './sessionTokenManager';
import {
  type AccountUser,
  accountIdOf,
  decodeJwtUser,
  isSameSession,
  normalizeVarNeloUser,
  type StudioSession,
} from './studioSession';

export const RESTORE_RETRY_MS = 15_000;
/** An early release stored the sign-in here. */
const LEGACY_KEY = 'varnelo-session';

export type GivenSession = { token: string; user?: AccountUser | null };

export type OperatorState = {
  session: StudioSession | undefined;
  /** A saved sign-in is being validated. */
  isRestoring: boolean;
  /** Why it could not be validated yet. */
  restoreProblem: string;
  /** Its last validation was refused, perhaps not by the service. The operator decides whether to sign in again. */
  isRestoreRefused: boolean;
  /** The page still uses the preferences of another account, or of none. */
  isChangingAccount: boolean;
  /** The service ended the last session, and nobody has signed in since. */
  wasEnded: boolean;
  /** A broadcast or a recording is running. Until it ends, the operator stays in the Studio, whatever the service says. */
  isAtWork: boolean;
  /** The service has ended the session. The operator signs in again after the broadcast or recording. */
  hasExpired: boolean;
  /** Grows by one whenever somebody signs in or out. */
  visit: number;
};

type Given = {
  bridge: () => VarNeloBridge | undefined;
  tokens: Pick<SessionTokenManager, 'getToken' | 'setSession'>;
  storage: Pick<Storage, 'getItem' | 'removeItem'>;
  preferences: {
    account: () => string | null;
    /** Returns true if the page reloads for the account. */
    setAccount: (accountId: string | null) => boolean;
  };
  /** Sends the `online` event when the network is back. */
  page: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>;
};

/** The operator's session in this window: restores a saved sign-in, signs in and signs out. */
export const createOperatorSession = ({ bridge, tokens, storage, preferences, page }: Given) => {
  const store = createStore<OperatorState>({
    session: undefined,
    isRestoring: true,
    restoreProblem: '',
    isRestoreRefused: false,
    isChangingAccount: false,
    wasEnded: false,
    isAtWork: false,
    hasExpired: false,
    visit: 0,
  });

  const enter = (session: StudioSession | undefined) =>
    store.update(({ visit, isAtWork }) => ({
      session,
      isRestoring: false,
      restoreProblem: '',
      isRestoreRefused: false,
      isAtWork: isAtWork && session !== undefined,
      hasExpired: false,
      isChangingAccount: accountIdOf(session?.user) !== preferences.account(),
      wasEnded: false,
      visit: visit + 1,
    }));

  const signOut = () => {
    bridge()
      ?.auth?.logout?.()
      .catch(() => {});
    forgetLegacyRecord();
    tokens.setSession('', null);
    enter(undefined);
  };

  const endByService = () => {
    signOut();
    patch(store, { wasEnded: true });
  };

  /** Ends the session because the service demands it, but never during a broadcast or a recording. */
  const expire = () => {
    const { isAtWork, session } = store.getState();
    // A page that takes over a broadcast has `isAtWork` set before anybody is signed in.
    if (isAtWork && session) patch(store, { hasExpired: true });
    else endByService();
  };

  const forgetLegacyRecord = () => {
    try {
      storage.removeItem(LEGACY_KEY);
    } catch {
      // Without storage, there is no record either.
    }
  };

  const signIn = ({ token, user: given }: GivenSession) => {
    if (resolveRegistrationGate(token) === 'logout') return signOut();
    const user = decodeJwtUser(token) ?? normalizeVarNeloUser(given);
    tokens.setSession(token, user);
    enter({ token, user });
  };

  /** Takes a renewed token or an edited profile. The state changes only if the session really differs. */
  const update = ({ token, user: given }: GivenSession) => {
    if (resolveRegistrationGate(token) === 'logout') return expire();
    const user = given ? normalizeVarNeloUser(given) : (decodeJwtUser(token) ?? normalizeVarNeloUser({}));
    if (tokens.getToken() !== token) tokens.setSession(token, user);
    const next = { token, user };
    const { session } = store.getState();
    if (!session || accountIdOf(session.user) !== accountIdOf(user)) return enter(next);
    if (!isSameSession(session, next)) store.update((state) => ({ ...state, session: next }));
  };

  const takeLegacyRefreshToken = (): string => {
    try {
      const { refreshToken } = JSON.parse(storage.getItem(LEGACY_KEY) ?? '{}') ?? {};
      return typeof refreshToken === 'string' ? refreshToken : '';
    } catch {
      return '';
    } finally {
      forgetLegacyRecord();
    }
  };

  const askHost = async (): Promise<AuthAnswer<RestoredSession> | undefined> => {
    try {
      return await bridge()?.auth?.restoreSession?.();
    } catch {
      return undefined;
    }
  };

  const stopRestoring = () => store.update((state) => (state.isRestoring ? { ...state, isRestoring: false } : state));

  return {
    store,

    /**
     * The operations on the session for a screen or the Studio. They do nothing once this visit is over, so that a late
     * answer neither brings an old account back nor signs the new one out.
     */
    during: (visit: number) => {
      const whileItLasts =
        <Request>(act: (request: Request) => void) =>
        (request: Request) => {
          if (store.getState().visit === visit) act(request);
        };
      return {
        signIn: whileItLasts(signIn),
        update: whileItLasts(update),
        signOut: whileItLasts<void>(signOut),
        expire: whileItLasts<void>(expire),
        setAtWork: whileItLasts((isAtWork: boolean) => {
          patch(store, { isAtWork });
          if (!isAtWork && store.getState().hasExpired) endByService();
        }),
      };
    },

    /** Call this only after the last account's Studio has closed, because it saves while it closes. */
    changeAccount: () => {
      const { session, isChangingAccount } = store.getState();
      if (!isChangingAccount || preferences.setAccount(accountIdOf(session?.user))) return;
      store.update((state) => ({ ...state, isChangingAccount: false }));
    },

    /** Restores the saved sign-in. Tries again until the service can be reached. */
    start: (): (() => void) => {
      let retry: ReturnType<typeof setTimeout> | undefined;
      let isStopped = false;

      const restore = async () => {
        const { visit } = store.getState();
        const answer = await askHost();
        if (isStopped || store.getState().visit !== visit) return;
        clearTimeout(retry);
        const refusal = answer?.ok ? undefined : answer;
        if (answer?.ok && answer.token) {
          if (answer.isOnAir) patch(store, { isAtWork: true });
          update(answer);
        } else if (refusal?.authInvalid) expire();
        else if (refusal?.noSession || !bridge()?.auth?.restoreSession) stopRestoring();
        // An open Studio stays as it is, because it may be on air.
        else if (store.getState().isRestoring) {
          retry = setTimeout(restore, RESTORE_RETRY_MS);
          patch(store, { restoreProblem: refusal?.message ?? '', isRestoreRefused: refusal?.wasRefused === true });
        }
      };
      const begin = async () => {
        const refreshToken = takeLegacyRefreshToken();
        if (refreshToken)
          await bridge()
            ?.auth?.migrateLegacySession?.({ refreshToken })
            .catch(() => {});
        if (!isStopped) await restore();
      };

      page.addEventListener('online', restore);
      begin();
      return () => {
        isStopped = true;
        clearTimeout(retry);
        page.removeEventListener('online', restore);
      };
    },
  };
};
