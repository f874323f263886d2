import type { PlatformAccountsAnswer, PlatformLogoutAnswer } from '../../../bridge/broadcast/platforms';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { patch, type Store, watch } from '../../store';
import { counted } from '../../ui';
import { isBroadcasting, type Notices, type StudioState, type StudioUser } from '../runtime';
import { offersById } from './accounts/offers';
import { mergeServerSelectedDestinations, reconcilePlatformAccounts } from './accounts/reconciliation';
import { applySavedSelection, type SavedDestinations } from './accounts/savedDestinations';
import { type ServerFlags, serverFlagsOf, withNewFlags } from './accounts/serverFlags';
import { connectionNotice } from './platformConnection';
import { isApiPlatform, LOGIN_PLATFORMS, platformLabel } from './platforms/catalogue';
import { accountHasVeroDestination, accountMatchesDestination, isUsableAccount } from './records/accounts';
import { stableDestinationId } from './records/selection';

/** During a broadcast its destinations stay as they are: the service that sends to them reports their state. */
const carriedDestinations = (state: StudioState) =>
  isBroadcasting(state) ? state.destinations.filter(({ id }) => state.veroDestinationIds.includes(id)) : [];

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  session: () => { token: string; user: StudioUser | null };
  notices: Notices;
  addLog: (line: string) => void;
  onTokenRefused: () => void;
  canConnect: boolean;
  saved: Pick<SavedDestinations, 'selectedStableDestinationIds' | 'serverFlags'>;
};

type Outcome =
  | { outcome: 'ok'; accounts: StudioState['platformAccounts'] }
  | { outcome: 'transient'; message: string }
  | { outcome: 'auth-invalid' };

const outcomeOf = (answer: PlatformAccountsAnswer | undefined): Outcome => {
  if (answer?.ok) return { outcome: 'ok', accounts: answer.accounts ?? [] };
  if (answer?.authInvalid) return { outcome: 'auth-invalid' };
  return { outcome: 'transient', message: answer?.message || 'Unable to load connected platform accounts.' };
};

/** Reads the connected accounts from the service, and updates the destinations accordingly. */
export const createPlatformAccounts = (given: Given) => {
  const { store, bridge, session, notices, addLog } = given;
  /** The selection of the last launch, until a list of accounts has arrived. */
  let waitingSelection = given.saved.selectedStableDestinationIds;
  let { serverFlags } = given.saved;
  /** Destinations with an ended connection, of which the operator has been told. */
  let toldEnded = new Set<string>();
  let running: Promise<boolean> | undefined;
  let isDisposed = false;
  /** The list was read on air, so it has not been applied to the destinations of the broadcast yet. */
  let isOutstanding = false;

  const ask = async (token: string, refreshCredentials: boolean): Promise<Outcome> => {
    try {
      const request = { token, ...(refreshCredentials && { refreshCredentials }) };
      return outcomeOf(await bridge.platforms?.getAccounts?.(request));
    } catch (failure) {
      const message = (failure instanceof Error && failure.message) || 'Unable to load connected platforms.';
      return { outcome: 'transient', message };
    }
  };

  /** Takes the current state: the operator may have changed the selection while the service was asked. */
  const adopt = (
    state: StudioState,
    given: Exclude<Outcome, { outcome: 'auth-invalid' }>,
    savedSelection: readonly string[],
    knownFlags: ServerFlags,
  ): StudioState => {
    const isOk = given.outcome === 'ok';
    const { accounts, destinations } = reconcilePlatformAccounts({
      outcome: given.outcome,
      accounts: isOk ? given.accounts : [],
      previousAccounts: state.platformAccounts,
      destinations: state.destinations,
    });
    const connections = Object.fromEntries(
      LOGIN_PLATFORMS.map((key) => [
        key,
        isOk ? accounts.some(({ platform }) => platform === key) : Boolean(state.platformConnections[key]),
      ]),
    );
    const statuses = Object.entries(connections).map(([key, isConnected]) => [
      key,
      isConnected ? 'connected' : 'initial',
    ]);
    const offers = offersById(accounts);
    const isStillOffered = (destination: (typeof destinations)[number]) =>
      destination.type !== 'platform' ||
      !isApiPlatform(destination.platform) ||
      offers.has(stableDestinationId(destination));
    const told = withNewFlags(accounts, knownFlags);
    const selected = isOk
      ? applySavedSelection(mergeServerSelectedDestinations(destinations, told), told, savedSelection).map(
          (destination) =>
            destination.enabled && !isStillOffered(destination) ? { ...destination, enabled: false } : destination,
        )
      : destinations;
    const carried = carriedDestinations(state);
    return {
      ...state,
      platformAccounts: accounts,
      platformConnections: { ...state.platformConnections, ...connections },
      platformStatuses: { ...state.platformStatuses, ...Object.fromEntries(statuses) },
      destinations: selected.map((destination) => carried.find(({ id }) => id === destination.id) ?? destination),
      platformLoading: false,
      platformLoadingKey: null,
      platformError: isOk ? null : { message: given.message || 'Some platforms are temporarily unavailable.' },
    };
  };

  /**
   * A platform may end a connection between two shows. Its destinations stay selected for when the account is connected
   * again, and a notice tells the operator before the show that they are left out.
   */
  const keepEndedSelection = (given: Outcome, selection: readonly string[]): void => {
    const state = store.getState();
    if (given.outcome !== 'ok') return;
    const usable = offersById(given.accounts.filter(isUsableAccount));
    if (isBroadcasting(state)) {
      waitingSelection = selection.filter((id) => !usable.has(id));
      return;
    }
    const selected = new Set([
      ...selection,
      ...state.destinations.filter(({ enabled }) => enabled).map(stableDestinationId),
    ]);
    const ended = [...offersById(given.accounts)].filter(([id]) => selected.has(id) && !usable.has(id));
    waitingSelection = ended.map(([id]) => id);
    const news = ended.filter(([id]) => !toldEnded.has(id));
    toldEnded = new Set(waitingSelection);
    if (news.length === 0) return;
    const platforms = [...new Set(news.map(([, { account }]) => platformLabel(account.platform)))].join(' and ');
    const names = news.map(([, { entry, account }]) => entry.destinationName || account.displayName).join(', ');
    notices.showNoticeModal({
      title: `Connect ${platforms} again`,
      text: `${platforms} has ended the connection, so “${names}” is left out of your broadcasts. Open Destinations and connect the account again.`,
    });
  };

  const refresh = async (token: string, refreshCredentials: boolean): Promise<boolean> => {
    patch(store, { platformLoading: true, platformLoadingKey: null, platformError: null });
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
    const selection = waitingSelection;
    const knownFlags = serverFlags;
    if (answered.outcome === 'ok') {
      // The new flags of these destinations count only after the broadcast.
      const carried = carriedDestinations(store.getState()).map(stableDestinationId);
      serverFlags = {
        ...serverFlagsOf(answered.accounts),
        ...Object.fromEntries(carried.map((id) => [id, knownFlags[id]])),
      };
    }
    keepEndedSelection(answered, selection);
    isOutstanding = answered.outcome === 'ok' && isBroadcasting(store.getState());
    store.update((state) => adopt(state, answered, selection, knownFlags));
    if (answered.outcome === 'transient') {
      addLog(
        `[platforms] could not reach platform services - last-known accounts kept (Temporarily unavailable). ${answered.message}`.trim(),
      );
      return false;
    }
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
    const answer = await logout({ token, platform, accountId, userId: user?._id || user?.id }).catch(
      (failure: Error): PlatformLogoutAnswer => ({ ok: false, message: failure.message }),
    );
    const loaded = { platformLoading: false, platformLoadingKey: null };
    if (!answer.ok) {
      const message = answer.message || 'Unable to log out at the moment. Please try again';
      const platformAccounts = answer.accounts ?? store.getState().platformAccounts;
      patch(store, { ...loaded, platformAccounts, platformError: { platform, message } });
      addLog(`[platform] ${message}`);
      return;
    }
    store.update((state) => {
      const accounts = answer.accounts ?? state.platformAccounts.filter((candidate) => !isAccount(candidate));
      const isConnected = accounts.some((candidate) => candidate.platform === platform);
      return {
        ...state,
        ...loaded,
        platformAccounts: accounts,
        platformConnections: { ...state.platformConnections, [platform]: isConnected },
        platformStatuses: { ...state.platformStatuses, [platform]: isConnected ? 'connected' : 'initial' },
        destinations: state.destinations.filter((destination) => !accountMatchesDestination(destination, account)),
      };
    });
    addLog(`[platform] logged out from ${label}`);
  };

  const stopWatching = watch(store, isBroadcasting, (isRunning) => {
    if (!isRunning && isOutstanding) refreshPlatformAccounts();
  });

  return {
    refreshPlatformAccounts,
    logoutPlatformAccount,
    toSave: () => ({ selectedStableDestinationIds: [...waitingSelection], serverFlags }),
    dispose: () => {
      stopWatching();
      isDisposed = true;
    },
  };
};
