import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import type { StudioState } from '../../runtime';
import { normalized } from '../records/texts';

/** The steps of connecting an account in the browser. Events of other platforms are ignored. */

const PLATFORM_CONNECTION_TIMEOUT_MS = 90_000;

type Step = (state: StudioState, platform: string, message: string) => StudioState;

const whilePending =
  (change: (platform: string, message: string) => Partial<StudioState>): Step =>
  (state, platform, message) =>
    state.platformConnectionPendingKey === platform ? { ...state, ...change(platform, message) } : state;

const NOT_LOADING = { platformLoading: false, platformLoadingKey: null, platformConnectionFinishing: false };

/** The browser is open, and the operator continues there. */
export const markConnectionWaiting = whilePending((platform, message) => ({
  ...NOT_LOADING,
  platformError: { platform, message },
}));

/** The operator has given consent, and the service completes the connection. */
export const markConnectionFinishing = whilePending((platform, message) => ({
  platformConnectionFinishing: true,
  platformError: { platform, message },
}));

export const clearPendingConnection = (state: StudioState, platform: string): StudioState =>
  whilePending(() => ({ ...NOT_LOADING, platformConnectionPendingKey: null, platformError: null }))(
    state,
    platform,
    '',
  );

type ConnectResult = { status?: unknown; accounts?: Pick<ConnectedPlatformAccount, 'platform'>[] };

export const connectionResultHasPlatform = ({ status, accounts = [] }: ConnectResult, platform: string): boolean =>
  status === 'connected' &&
  normalized(platform) !== '' &&
  accounts.some((account) => normalized(account.platform) === normalized(platform));

export class PlatformConnectionTimeoutError extends Error {
  override name = 'PlatformConnectionTimeoutError';
  constructor() {
    super(
      'The browser connection timed out. Refresh destinations to check whether the account connected before retrying.',
    );
  }
}

type Attempt<Result> = {
  connect: () => Promise<Result>;
  cancel: () => Promise<unknown>;
  /** Reports during the attempt whether the operator is on the platform's page. */
  watchBrowser: (changed: (isThere: boolean) => void) => void;
};

/** Limits the time for everything but the operator's visit to the platform's page. The host limits that. */
export const runPlatformConnection = <Result>({ connect, cancel, watchBrowser }: Attempt<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let hasEnded = false;
    const count = (isCounting: boolean) => {
      clearTimeout(timer);
      if (!isCounting || hasEnded) return;
      timer = setTimeout(() => {
        hasEnded = true;
        reject(new PlatformConnectionTimeoutError());
        cancel().catch(() => {});
      }, PLATFORM_CONNECTION_TIMEOUT_MS);
    };
    count(true);
    watchBrowser((isThere) => count(!isThere));
    connect()
      .then(resolve, reject)
      .finally(() => {
        hasEnded = true;
        clearTimeout(timer);
      });
  });
