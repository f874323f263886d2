/*
 * Keeps the store's list of connected accounts in step with the service and fits the selected
 * destinations to it. A read goes from `refresh` through `ask`, which turns each answer or
 * exception into an `Outcome`, to `adopt`, which writes accounts, connections and destinations in
 * one update. Reads share one running request, and an answer is dropped if the account list
 * changed while it was on its way. While a broadcast runs, its destinations keep their records and
 * flags; a watcher reads the list again once it ends. Logging out uses the same fitting of
 * destinations, after checking that the account is not in use.
 */
import type {
  ConnectedPlatformAccount,
  DestinationRecord,
  PlatformAccountsAnswer,
  PlatformLogoutAnswer,
} from '../../../bridge/broadcast/platforms';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { patch, type Store, watch } from '../../store';
import { counted } from '../../ui';
import { isBroadcasting, type Notices, type StudioState, type StudioUser } from '../runtime';
import { offersById } from './accounts/offers';
import { followAccounts, mergeServerSelectedDestinations } from './accounts/reconciliation';
import { type ServerFlags, serverFlagsOf, withNewFlags } from './accounts/serverFlags';
import { connectionNotice } from './platformConnection';
import { LOGIN_PLATFORMS, platformLabel } from './platforms/catalogue';
import { accountHasVeroDestination, accountMatchesDestination, isUsableAccount } from './records/accounts';
import { stableDestinationId, whyLeftOut } from './records/selection';

/** During a broadcast its destinations stay as they are: the service that sends to them reports their state. */
const carriedDestinations = (state: StudioState) =>
  isBroadcasting(state) ? state.destinations.filter(({ id }) => state.veroDestinationIds.includes(id)) : [];

/** The selection after a new list of accounts. The destinations of a running broadcast stay as they are. */
const followedBy = (
  state: StudioState,
  destinations: readonly DestinationRecord[],
  accounts: readonly ConnectedPlatformAccount[],
): DestinationRecord[] => {
  // Puts the record from the state in place of the followed one wherever the ids match. Off air
  // the carried list is empty, so the result of `followAccounts` passes through unchanged.
  const carried = carriedDestinations(state);
  return followAccounts(destinations, accounts).map(
    (destination) => carried.find(({ id }) => id === destination.id) ?? destination,
  );
};

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  session: () => { token: string; user: StudioUser | null };
  notices: Notices;
  addLog: (line: string) => void;
  onTokenRefused: () => void;
  canConnect: boolean;
  /** As the service last reported them. */
  serverFlags: ServerFlags;
};

/**
 * Only `ok` changes the accounts in the store. `transient` keeps them and shows a message, and
 * `auth-invalid` leaves the next step to `onTokenRefused`.
 */
type Outcome =
  | { outcome: 'ok'; accounts: StudioState['platformAccounts'] }
  | { outcome: 'transient'; message: string }
  | { outcome: 'auth-invalid' };

/**
 * No answer at all, as when the bridge has no `getAccounts`, counts as transient, so the known
 * accounts stay. An `ok` answer without a list means no accounts and empties the store's list.
 */
const outcomeOf = (answer: PlatformAccountsAnswer | undefined): Outcome => {
  if (answer?.ok) return { outcome: 'ok', accounts: answer.accounts ?? [] };
  if (answer?.authInvalid) return { outcome: 'auth-invalid' };
  return { outcome: 'transient', message: answer?.message || 'Unable to load connected platform accounts.' };
};

/** Reads the connected accounts from the service, and updates the destinations accordingly. */
export const createPlatformAccounts = (given: Given) => {
  const { store, bridge, session, notices, addLog } = given;
  // Replaced after each successful read, so callers must ask the returned `serverFlags()` function
  // instead of keeping the object.
  let { serverFlags } = given;
  /** The destinations without an account, of which the operator has been told. */
  let toldLeftOut = new Set<string>();
  // The request in flight, shared by all callers until it settles.
  let running: Promise<boolean> | undefined;
  let isDisposed = false;
  /** The list was read on air, so it has not been applied to the destinations of the broadcast yet. */
  let isOutstanding = false;

  // Does not reject: an exception from the bridge becomes a transient outcome, so `refresh` has
  // one path for a failed read.
  const ask = async (token: string, refreshCredentials: boolean): Promise<Outcome> => {
    try {
      const request = { token, ...(refreshCredentials && { refreshCredentials }) };
      return outcomeOf(await bridge.platforms?.getAccounts?.(request));
    } catch (failure) {
      const message = (failure instanceof Error && failure.message) || 'Unable to load connected platforms.';
      return { outcome: 'transient', message };
    }
  };

  // Stores only the usable accounts, but hands the full list to `followedBy`, so that destinations
  // are fitted to unusable accounts as well. `knownFlags` are the flags from before this answer.
  const adopt = (accounts: ConnectedPlatformAccount[], knownFlags: ServerFlags): void => {
    const usable = accounts.filter(isUsableAccount);
    const isConnected = (key: string) => usable.some(({ platform }) => platform === key);
    const flagged = withNewFlags(usable, knownFlags);
    // Takes the current state: the operator may have changed the selection while the service was asked.
    store.update((state) => {
      // Gives each login platform an explicit true or false, so one whose last usable account is
      // gone turns false. Other keys in `platformConnections` keep their values.
      const connections = Object.fromEntries(LOGIN_PLATFORMS.map((key) => [key, isConnected(key)]));
      return {
        ...state,
        platformAccounts: usable,
        platformConnections: { ...state.platformConnections, ...connections },
        destinations: followedBy(state, mergeServerSelectedDestinations(state.destinations, flagged), accounts),
        platformLoading: false,
        platformLoadingKey: null,
        platformError: null,
      };
    });
  };

  /** Tells the operator once, before the show, what the next broadcast leaves out. */
  const tellLeftOut = (): void => {
    // On air this returns before `toldLeftOut` changes, so the notice is not lost: the first
    // successful read after the broadcast can still show it.
    const state = store.getState();
    if (isBroadcasting(state)) return;
    const leftOut = state.destinations.filter((one) => one.type === 'platform' && whyLeftOut(one));
    const news = leftOut.filter(({ id }) => !toldLeftOut.has(id));
    // Replaces the set instead of adding to it. If A was told and now A and B are left out, only B
    // is news; once A is connected it drops out of the set, and is told again if it is lost later.
    toldLeftOut = new Set(leftOut.map(({ id }) => id));
    if (news.length === 0) return;
    // Two left-out pages of one platform give its label once in the title, while the text names
    // both pages.
    const platforms = [...new Set(news.map(({ platform }) => platformLabel(platform)))].join(' and ');
    const names = news.map((one) => `“${one.destinationName || one.name}”`).join(', ');
    notices.showNoticeModal({
      title: `Connect ${platforms} again`,
      text: `Your next broadcast leaves out ${names}: the account is not connected. Open Destinations and connect it again.`,
    });
  };

  const refresh = async (token: string, refreshCredentials: boolean): Promise<boolean> => {
    patch(store, { platformLoading: true, platformLoadingKey: null, platformError: null });
    // Compared by identity after the request. `adopt` and a successful logout write a new array,
    // so a different reference means that the list changed while the service was answering.
    const before = store.getState().platformAccounts;
    const answered = await ask(token, refreshCredentials);
    if (isDisposed) return false;
    // Ask again if an account was connected or disconnected in the meantime: this answer may be older.
    if (before !== store.getState().platformAccounts) return refresh(session().token, false);
    if (answered.outcome === 'auth-invalid') {
      // During a broadcast, Studio stays open for a while.
      patch(store, { platformLoading: false });
      given.onTokenRefused();
      return false;
    }
    if (answered.outcome === 'transient') {
      const message = answered.message || 'Some platforms are temporarily unavailable.';
      patch(store, { platformLoading: false, platformLoadingKey: null, platformError: { message } });
      addLog(
        `[platforms] could not reach platform services - last-known accounts kept (Temporarily unavailable). ${answered.message}`.trim(),
      );
      return false;
    }
    // Must be taken before `serverFlags` is replaced: `adopt` needs the earlier flags, and so do
    // the carried destinations below.
    const knownFlags = serverFlags;
    // The new flags of these destinations count only after the broadcast.
    const carried = carriedDestinations(store.getState()).map(stableDestinationId);
    // The carried ids come last and so win over the answer: a page on air keeps its earlier flag
    // even if the service now reports another one.
    serverFlags = {
      ...serverFlagsOf(answered.accounts),
      ...Object.fromEntries(carried.map((id) => [id, knownFlags[id]])),
    };
    // A read on air sets this and the next successful read off air clears it, so the watcher below
    // asks again only when something is left to apply.
    isOutstanding = isBroadcasting(store.getState());
    adopt(answered.accounts, knownFlags);
    tellLeftOut();
    const count = store.getState().platformAccounts.length;
    addLog(`[platforms] validated ${counted(count, 'connected account')}; destinations reconciled.`);
    return true;
  };

  /** Resolves to whether the service has answered. Calls during a request share its answer. */
  const refreshPlatformAccounts = async (
    token = session().token,
    { refreshCredentials = false } = {},
  ): Promise<boolean> => {
    if (!token || isDisposed) return false;
    // A call during a request gets the running promise, and its own `token` and
    // `refreshCredentials` are not used. Clearing `running` in `finally` lets the next call start
    // a new request, also after a failure.
    running ??= refresh(token, refreshCredentials).finally(() => {
      running = undefined;
    });
    return running;
  };

  const logoutPlatformAccount = async (platform: string, accountId: string): Promise<void> => {
    const label = platformLabel(platform);
    const logout = bridge.platforms?.logout;
    if (!given.canConnect || !logout) {
      notices.showNoticeModal(connectionNotice(`Disconnecting a ${label} account`));
      return;
    }
    const { platformAccounts, destinations } = store.getState();
    const isAccount = (account: { platform: string; accountId: string }) =>
      account.platform === platform && account.accountId === accountId;
    // An account that is no longer in the list is still logged out at the service, with just its
    // platform and id.
    const account = platformAccounts.find(isAccount) ?? { platform, accountId };
    if (accountHasVeroDestination(destinations, account, isBroadcasting(store.getState()))) {
      notices.showNoticeModal({
        title: 'Stop broadcasting before disconnecting',
        text: `End the active ${label} destination before disconnecting this account.`,
      });
      return;
    }

    patch(store, { platformLoading: true, platformLoadingKey: platform, platformError: null });
    const { token, user } = session();
    // A rejected call becomes an ordinary failed answer, so both kinds of failure end the loading
    // state and show a message.
    const answer = await logout({ token, platform, accountId, userId: user?._id || user?.id }).catch(
      (failure: Error): PlatformLogoutAnswer => ({ ok: false, message: failure.message }),
    );
    const loaded = { platformLoading: false, platformLoadingKey: null };
    if (!answer.ok) {
      const message = answer.message || 'Unable to log out at the moment. Please try again';
      // A failed logout may still bring a list, which then replaces the stored one; without it the
      // current accounts stay. The destinations are not touched here.
      const platformAccounts = answer.accounts?.filter(isUsableAccount) ?? store.getState().platformAccounts;
      patch(store, { ...loaded, platformAccounts, platformError: { platform, message } });
      addLog(`[platform] ${message}`);
      return;
    }
    store.update((state) => {
      // Without a list in the answer, only this account is removed, from the state as it is now
      // and not as it was before the request.
      const listed = answer.accounts ?? state.platformAccounts.filter((candidate) => !isAccount(candidate));
      const accounts = listed.filter(isUsableAccount);
      // With two accounts on one platform, logging out of the first leaves the platform connected
      // through the second.
      const isConnected = accounts.some((candidate) => candidate.platform === platform);
      return {
        ...state,
        ...loaded,
        platformAccounts: accounts,
        platformConnections: { ...state.platformConnections, [platform]: isConnected },
        // Another account may manage the same page.
        destinations: followedBy(
          state,
          state.destinations.filter(
            (destination) =>
              !accountMatchesDestination(destination, account) ||
              offersById(accounts).has(stableDestinationId(destination)),
          ),
          listed,
        ),
      };
    });
    addLog(`[platform] logged out from ${label}`);
  };

  // Runs when the broadcast starts or ends, and reads the list only at the end, if the last one
  // was taken on air.
  const stopWatching = watch(store, isBroadcasting, (isRunning) => {
    if (!isRunning && isOutstanding) refreshPlatformAccounts();
  });

  return {
    refreshPlatformAccounts,
    logoutPlatformAccount,
    /** For an account that has just been connected: a list that is being read may be older. */
    readAgain: async () => {
      // Without this wait, `refreshPlatformAccounts` would hand back the running request, which
      // may have been sent before the account was connected.
      await running;
      return refreshPlatformAccounts();
    },
    serverFlags: () => serverFlags,
    // Also stops a read in flight from applying its answer: `refresh` checks the flag after its
    // request and resolves to false.
    dispose: () => {
      stopWatching();
      isDisposed = true;
    },
  };
};
