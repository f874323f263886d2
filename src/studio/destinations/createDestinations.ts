/*
 * Builds the controller for the places a broadcast goes to and wires its parts around one store.
 * Saved destinations go into the store first; the parts for accounts, RTMP editing, the hub and
 * platform choices are then created and handed each other's functions. From there, changes to the
 * destination list are written back to storage together with the accounts' server flags. The
 * result merges the parts' functions into one set of actions, and its owner must call `dispose` to
 * end the saving and reporting.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { StudioCapabilities } from '../../config/studioCapabilities';
import { patch, type Store, watch } from '../../store';
import { createArea, type Notices, type StudioState, type StudioUser } from '../runtime';
import { loadSavedDestinations, saveDestinations } from './accounts/savedDestinations';
import { createBroadcastHub } from './broadcastHub';
import { createOwnerGuard } from './ownerGuard';
import { createPlatformAccounts } from './platformAccounts';
import { createPlatformConnection } from './platformConnection';
import { createPlatformDestinations } from './platformDestinations';
import { LONGEST_TITLE } from './records/texts';
import { createRtmpEditor } from './rtmpEditor';
import { reportRtmpOutcomes } from './rtmpOutcomes';
import { createSavedRtmp } from './savedRtmp';
import { createTelegramLogin } from './telegram/telegramLogin';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  capabilities: StudioCapabilities;
  userId: string;
  session: () => { token: string; user: StudioUser | null };
  notices: Notices;
  addLog: (line: string) => void;
  onTokenRefused: () => void;
  storage: Storage;
};

/** The list of destinations, the accounts that offer them, and the dialog for both. */
export const createDestinations = (given: Given) => {
  const { store, bridge, capabilities, userId, session, notices, addLog, storage } = given;
  // Read even when a broadcast is taken over: the list is then ignored, but the server flags still
  // go to the accounts part.
  const saved = loadSavedDestinations(storage, userId);
  // A page that takes over a broadcast already has its destinations, with their keys.
  const isTakenOver = store.getState().destinations.length > 0;
  if (!isTakenOver && saved.destinations.length > 0) patch(store, { destinations: saved.destinations });

  const isOwner = createOwnerGuard({ store, notices });
  const canConnect = capabilities.platformAccountConnection;
  const accounts = createPlatformAccounts({
    store,
    bridge,
    session,
    notices,
    addLog,
    onTokenRefused: given.onTokenRefused,
    canConnect,
    serverFlags: saved.serverFlags,
  });
  const editor = createRtmpEditor({ store, notices, isOwner, addLog });
  const { askForDestination, ...hub } = createBroadcastHub({
    store,
    isOwner,
    beginEdit: editor.beginEditRtmpDestination,
  });
  const { refreshPlatformAccounts } = accounts;
  // `onDone` uses `connection`, which is declared further down because it needs
  // `telegramLogin.open`. That works as long as the login finishes after this function has run
  // past that declaration.
  const telegramLogin = createTelegramLogin({
    telegram: () => bridge.platforms?.telegram,
    onDone: async (accounts) => {
      await connection.completeHubPlatformConnection('telegram', accounts);
      // The connection is completed first, so a hub that opens here starts with that step done. A
      // hub that is already open is left as it is.
      if (!store.getState().broadcastHubOpen) hub.openBroadcastHub('telegram');
    },
  });
  const connection = createPlatformConnection({
    store,
    bridge,
    session,
    notices,
    addLog,
    canConnect,
    readAccounts: accounts.readAgain,
    openTelegramLogin: telegramLogin.open,
  });
  const choice = createPlatformDestinations({
    store,
    notices,
    isOwner,
    addLog,
    // The timeout moves the check to a later task, after the code that asked for it has finished
    // its own synchronous work.
    checkAccounts: () => setTimeout(accounts.refreshPlatformAccounts),
  });

  // Save at once, in case the operator closes Studio right after a choice.
  const stopSaving = watch(
    store,
    (state) => state.destinations,
    (destinations) => saveDestinations(storage, userId, destinations, accounts.serverFlags()),
  );
  const { findKeys, ...savedRtmp } = createSavedRtmp({
    store,
    notices,
    editor,
    toggleDestination: choice.toggleDestination,
    savedRtmp: bridge.savedRtmp,
  });
  // Not awaited, so the controller is returned while the keys may still be looked up. `findKeys`
  // is kept out of the actions and runs once here.
  void findKeys();

  const report = bridge.savedRtmp?.report;
  // Without a `report` function on the bridge this stays undefined, which is why `dispose` calls
  // it with `?.`.
  const stopReporting = report && reportRtmpOutcomes({ store, report });

  return {
    actions: {
      ...editor,
      ...savedRtmp,
      ...choice,
      ...hub,
      ...connection,
      // Cuts a longer title instead of refusing it, so callers other than the length-limited text
      // field keep to the same limit.
      setStreamTitle: (title: string) => patch(store, { streamTitle: title.slice(0, LONGEST_TITLE) }),
      logoutPlatformAccount: accounts.logoutPlatformAccount,
    },
    telegramLogin,
    /** Resolves to whether the service has answered. */
    refreshPlatformAccounts,
    askForDestination,
    dispose: () => {
      stopSaving();
      stopReporting?.();
      accounts.dispose();
    },
  };
};
export type Destinations = ReturnType<typeof createDestinations>;
export const useDestinations = createArea<Destinations>('destinations');
