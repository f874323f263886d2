/*
 * Connects the update controller to the page, the session state and the exit of the program.
 * Requests from the page go straight to controller methods, and news travels the other way as
 * pushed events. The caller decides two moments: `check` starts the check without waiting for it,
 * and `installAtEnd` belongs at the end of an exit.
 */
import { tmpdir } from 'node:os';
import { messageOf } from '../../bridge/reading';
import type { Shared } from '../shared';
import type { createSessionState } from '../system/sessionState';
import { createUpdateHandOff } from './handOff';
import { createUpdateController, type UpdateGiven } from './updateController';

/** Gives the page time to receive its answer first. */
const ENDS_AFTER_MS = 200;

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'clients' | 'urls' | 'env' | 'log'> &
  Pick<UpdateGiven, 'platform' | 'isPackaged' | 'resourcesPath' | 'endStudio' | 'createUpdater'> & {
    sessionState: ReturnType<typeof createSessionState>;
  };

/** Handles new versions of the program. */
export const registerUpdates = ({ bridge, mainWindow, clients, urls, sessionState, ...given }: Given) => {
  const { log, resourcesPath, isPackaged } = given;
  const push = (name: 'onState' | 'onAvailable' | 'onDownloaded' | 'onError') => (payload: unknown) =>
    mainWindow.push(bridge.eventChannel('updates', name), payload);
  const controller = createUpdateController({
    ...given,
    currentVersion: urls.appVersion,
    isBusy: sessionState.isBusy,
    // A rejected request is caught in the controller, which then goes on without a server policy.
    fetchPolicy: async (params) =>
      (await clients.userAxios('app/update-policy', { params, skipVarNeloKey: true, retryOnKeyRefresh: false })).data,
    tell: {
      state: push('onState'),
      available: push('onAvailable'),
      downloaded: push('onDownloaded'),
      error: push('onError'),
    },
    handOff: isPackaged
      ? createUpdateHandOff({ resourcesPath, tempDir: tmpdir(), appExe: process.execPath, log })
      : undefined,
    // Stands after the spread of `given`, so the controller gets this delayed version and not the
    // immediate one.
    endStudio: () => setTimeout(given.endStudio, ENDS_AFTER_MS),
  });

  bridge.answer('updates', 'state', controller.getState);
  bridge.answer('updates', 'handOff', controller.handOff);
  bridge.answer('updates', 'download', controller.approveDownload);
  bridge.answer('updates', 'install', controller.installNow);
  bridge.answer('updates', 'dismiss', controller.dismiss);
  bridge.answer('updates', 'deferInstall', controller.deferInstall);

  // Read before the listener exists, so the first report has a value to be compared with. The
  // reports busy, busy, idle, idle call `onSessionEnded` once, at the third.
  let wasBusy = sessionState.isBusy();
  sessionState.onReported(() => {
    const isBusy = sessionState.isBusy();
    if (wasBusy && !isBusy) controller.onSessionEnded();
    wasBusy = isBusy;
  });

  return {
    check: () => {
      controller
        .checkOnce()
        .catch((error) => log.warn('update', `startup update check failed: ${messageOf(error, 'unknown')}`));
    },
    installAtEnd: controller.installAtEnd,
  };
};
