import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import type { StudioState } from '../../runtime';
import { normalized } from '../records/texts';

/** The steps of connecting an account in the browser. What is heard of another platform changes nothing. */

const PLATFORM_CONNECTION_TIMEOUT_MS = 90_000;

type Step = (state: StudioState, platform: string, message: string) => StudioState;

const whilePending =
  (change: (platform: string, message: string) => Partial<StudioState>): Step =>
  (state, platform, message) =>
    state.platformConnectionPendingKey === platform ? { ...state, ...change(platform, message) } : state;

const NOT_LOADING = { platformLoading: false, platformLoadingKey: null, platformConnectionFinishing: false };

/** The browser is open, and the operator goes on there. */
export const markConnectionWaiting = whilePending((platform, message) => ({
  ...NOT_LOADING,
  platformError: { platform, message },
}));

/** The operator has agreed, and the service finishes. */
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
  /** Tells whether the operator is at the provider's page, for as long as the attempt runs. */
  watchBrowser: (changed: (isThere: boolean) => void) => void;
};

/** Nobody else is given long to answer. The operator has the time that the host gives them. */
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
