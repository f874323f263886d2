/*
 * Runs the connection of a platform account from the click to the new entry in the store.
 * `connectHubPlatform` decides between selecting, the Telegram login, a notice and `connect`,
 * which marks the platform as pending, waits for the browser and then has the account list read.
 * `latest` ties these together: each start or cancellation raises it, and an attempt with an older
 * number leaves the store alone. Only the pending key in the store keeps a second attempt from
 * starting.
 */
import type { ConnectedPlatformAccount } from '../../../bridge/broadcast/platforms';
import { isDestinationPlatform } from '../../../bridge/broadcast/platformTable';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { desktopOnlyReason } from '../../config/studioRuntime';
import { patch, type Store } from '../../store';
import type { Notices, StudioState } from '../runtime';
import {
  clearPendingConnection,
  connectionResultHasPlatform,
  markConnectionFinishing,
  markConnectionWaiting,
  runPlatformConnection,
} from './accounts/connection';
import { LOGIN_PLATFORMS, platformLabel } from './platforms/catalogue';
import { isUsableAccount } from './records/accounts';

const WENT_WRONG = 'Connection went wrong, Please try again';
const NOT_LISTED = 'The connection completed. Press Refresh destinations if the account is not visible yet.';

/** The notice for a browser, where accounts cannot be connected or disconnected. */
export const connectionNotice = (feature: string) => ({
  title: 'Desktop connection required',
  text: desktopOnlyReason(feature),
});

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'auth' | 'platforms'>;
  session: () => { token: string };
  notices: Notices;
  addLog: (line: string) => void;
  canConnect: boolean;
  /** Reads the list of accounts, and applies it to the selection. */
  readAccounts: () => Promise<unknown>;
  openTelegramLogin: () => void;
};

/** Connects accounts in the operator's own browser, one at a time. Answers to older attempts are ignored. */
export const createPlatformConnection = (given: Given) => {
  const { store, bridge, session, notices, addLog } = given;
  // The number of the current attempt. Twitch starts as 1, cancelling makes it 2 and Kick starts
  // as 3, so a late answer for Twitch finds that 1 is not 3 and is dropped.
  let latest = 0;

  // Without a list in the answer the known accounts stay, but the platform is marked as connected
  // all the same.
  const adopt = (state: StudioState, platform: string, accounts?: ConnectedPlatformAccount[]): StudioState => ({
    ...state,
    platformAccounts: accounts?.filter(isUsableAccount) ?? state.platformAccounts,
    platformConnections: { ...state.platformConnections, [platform]: true },
  });
  /** Ends the attempt for this platform. `then` is applied only if the attempt was still pending. */
  const settle = (platform: string, then: (state: StudioState) => StudioState) =>
    store.update((state) => {
      // Relies on `clearPendingConnection` returning the same object when there is nothing to
      // clear. In that case `then` is skipped, so its message or accounts do not reach the store.
      const cleared = clearPendingConnection(state, platform);
      return cleared === state ? state : then(cleared);
    });

  const connect = async (platform: string) => {
    latest += 1;
    const attempt = latest;
    const label = platformLabel(platform);
    const isLatest = () => attempt === latest;
    patch(store, {
      platformLoading: true,
      platformLoadingKey: platform,
      platformConnectionPendingKey: platform,
      platformConnectionFinishing: false,
      platformError: null,
      selectedHubPlatform: platform,
    });

    const stops: ((() => void) | undefined)[] = [];
    const watchBrowser = (changed: (isThere: boolean) => void) => {
      const hear =
        (isThere: boolean, mark: typeof markConnectionWaiting, text: string) =>
        ({ provider }: { provider?: string }) => {
          // Brings the provider's name into the form of the platform keys: both `platform:twitch`
          // and `Twitch-platform` become `twitch`. An event without a provider gives an empty text
          // and is taken to belong to the current attempt.
          const of = String(provider ?? '')
            .replace(/^platform:|-platform$/g, '')
            .toLowerCase();
          if (!isLatest() || (of && of !== platform)) return;
          changed(isThere);
          store.update((state) => mark(state, platform, text));
        };
      stops.push(
        bridge.auth?.onExternalBrowserOpened?.(
          hear(
            true,
            markConnectionWaiting,
            `Continue in your browser to connect ${label}. If you close it, select Cancel connection below.`,
          ),
        ),
        bridge.auth?.onExternalBrowserReturned?.(
          hear(false, markConnectionFinishing, `Connecting ${label}… This can take a few seconds.`),
        ),
      );
    };

    try {
      const answer = await runPlatformConnection({
        connect: async () => bridge.platforms?.connect?.({ token: session().token, platform }),
        cancel: async () => bridge.auth?.cancelSocialLogin?.(),
        watchBrowser,
      });
      // After a cancellation or a newer start, the state belongs to someone else. The listeners
      // are still removed in `finally`.
      if (!isLatest()) return;
      // Cancelling is no error, so the pending state ends without a message.
      if (answer?.ok === false && answer.status === 'cancelled') {
        settle(platform, (state) => state);
        addLog(`[platform] ${label} connection cancelled by the user`);
        // LinkedIn asks for consent on two pages, and the first one may have connected the account already.
        if (platform === 'linkedin') await given.readAccounts();
        return;
      }
      if (!answer?.ok) throw new Error(answer?.message || WENT_WRONG);
      const { accounts, status, message } = answer;
      // Shows the accounts from the answer at once; the full list is read only afterwards and may
      // take longer.
      settle(platform, (state) =>
        connectionResultHasPlatform(answer, platform) ? adopt(state, platform, accounts) : state,
      );
      addLog(`[platform] ${label} connection flow started`);
      await given.readAccounts();
      // Checks the attempt again, because another one may have started while the accounts were
      // read. The message appears only if the platform is still not connected after that.
      if (status === 'pending' && isLatest() && !store.getState().platformConnections[platform])
        patch(store, { platformError: { platform, message: message || NOT_LISTED } });
    } catch (failure) {
      if (!isLatest()) return;
      const message = (failure instanceof Error && failure.message) || WENT_WRONG;
      settle(platform, (state) => ({ ...state, platformError: { platform, message } }));
      addLog(`[platform] ${label}: ${message}`);
    } finally {
      // Reached on success, failure and the early returns alike. An entry is undefined when the
      // bridge does not offer that event.
      for (const stop of stops) stop?.();
    }
  };

  return {
    connectHubPlatform: (platform: string) => {
      if (!isDestinationPlatform(platform)) return;
      const pending = store.getState().platformConnectionPendingKey;
      // While an attempt is pending, choosing any login platform leads back to the pending one.
      // Platforms without a login can still be opened.
      if (pending && LOGIN_PLATFORMS.includes(platform)) {
        patch(store, { selectedHubPlatform: pending });
        return;
      }
      patch(store, { selectedHubPlatform: platform });
      if (!LOGIN_PLATFORMS.includes(platform)) return;
      // Comes before the `canConnect` check, since this login does not use the browser connection.
      if (platform === 'telegram' && bridge.platforms?.telegram) {
        patch(store, { platformError: null });
        given.openTelegramLogin();
      } else if (given.canConnect) connect(platform);
      else notices.showNoticeModal(connectionNotice(`Connecting a new ${platformLabel(platform)} account`));
    },

    cancelHubPlatformConnection: () => {
      // Disowns the running attempt. It will no longer settle its own pending state, so the fields
      // are reset here without waiting for the bridge.
      latest += 1;
      patch(store, {
        platformLoading: false,
        platformLoadingKey: null,
        platformConnectionPendingKey: null,
        platformConnectionFinishing: false,
        platformError: null,
      });
      bridge.auth?.cancelSocialLogin?.().catch(() => {});
      addLog('[platform] browser connection cancelled');
    },

    /** Called when an account was connected without the browser, as with Telegram. */
    completeHubPlatformConnection: async (platform: string, accounts?: ConnectedPlatformAccount[]) => {
      // If the list has no account of this platform, accounts and connections stay as they are,
      // and reading the list below has to bring the new one.
      const isConnected = accounts?.some((account) => account.platform === platform) ?? false;
      store.update((state) => ({
        ...(isConnected ? adopt(state, platform, accounts) : state),
        platformError: null,
        selectedHubPlatform: platform,
      }));
      addLog(`[platform] ${platformLabel(platform)} connected`);
      await given.readAccounts();
    },
  };
};
