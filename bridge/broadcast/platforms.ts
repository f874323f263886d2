import { call, type Failure } from '../declaration';

export type DestinationType = 'profile' | 'page' | 'organization' | 'channel' | 'event' | 'custom' | 'group';

/** A place to which a connected account can broadcast. */
export type PlatformDestination = {
  destinationId: string;
  destinationName: string;
  serviceName: string;
  userNames: string;
  destinationType: DestinationType;
  pictureURL: string;
  /** Missing when the service says nothing about the selection that it stores for all devices. */
  isSelected?: boolean;
  isAllowedStream: boolean;
  missingScopes: string[];
};

/** An account of a streaming platform that the operator has connected. */
export type ConnectedPlatformAccount = {
  accountId: string;
  platform: string;
  email: string;
  accountName: string;
  displayName: string;
  username: string;
  pictureURL: string;
  destinations: PlatformDestination[];
  isValid?: boolean;
  revoked?: boolean;
  needsReauth?: boolean;
};

export type PlatformAccountsRequest = { token?: string; refreshCredentials?: boolean };
export type PlatformAccountsAnswer =
  { ok: true; accounts: ConnectedPlatformAccount[] } | (Failure & { accounts: ConnectedPlatformAccount[] });

export type PlatformConnectRequest = { token?: string; platform: string };
export type PlatformConnectResult =
  | {
      ok: true;
      /** Pending: the service has the connection, but does not list the account yet. */
      status: 'connected' | 'pending';
      /** The accounts of every platform; missing when the list could not be read. */
      accounts?: ConnectedPlatformAccount[];
      message: string;
    }
  | { ok: false; status: 'error'; message: string }
  | { ok: false; status: 'cancelled'; cancelled: true };

export type PlatformLogoutAnswer =
  | { ok: true; message: string; accounts?: ConnectedPlatformAccount[] }
  | (Failure & { accounts?: ConnectedPlatformAccount[] });

/** A refused step signs nobody out. Only an expired session does. */
export type TelegramRefusal = Failure & { authInvalid: boolean };
export type TelegramAnswer = { ok: true; step: unknown; accounts?: ConnectedPlatformAccount[] } | TelegramRefusal;

export type PlatformLogoutRequest = { token?: string; platform: string; accountId: string; userId?: string };

/** One destination of the program. The host turns these records into the media server's list. */
export type DestinationRecord = {
  /** Unique in the list. For a platform's own destinations it is new with every launch: see `stableDestinationId`. */
  id: string;
  name: string;
  type: 'rtmp' | 'platform';
  platform: string;
  rtmpUrl?: string;
  /** In memory only: it is never logged, and the page does not store it. */
  streamKey?: string;
  /**
   * The saved entry that has the stream key of this server (`savedRtmp.ts`), or an empty text if its key is not saved.
   * Lists of earlier versions do not say it.
   */
  savedKeyId?: string;
  accountId?: string;
  accountName?: string;
  destinationName?: string;
  serviceName?: string;
  userNames?: string;
  accountPictureURL?: string;
  destinationPictureURL?: string;
  destinationType?: string;
  /** The platform's own id. */
  externalId?: string;
  /** It is selected and can be used. */
  enabled: boolean;
  /**
   * It is selected and not in the running broadcast. If it is enabled, too, it joins by itself; else it cannot be used
   * yet.
   */
  isWaiting?: boolean;
  status: DestinationStatus;
  /** The progress of a change to a running broadcast. */
  veroStatus?: DestinationVeroStatus;
  veroError?: string;
};
export type DestinationStatus = 'Ready' | 'VERO' | 'Offline';
export type DestinationVeroStatus = 'starting' | 'vero' | 'stopping' | 'stopped' | 'unconfirmed' | 'failed';

export const platforms = {
  domain: 'platforms',
  members: {
    getAccounts: call<PlatformAccountsRequest, PlatformAccountsAnswer>(),
    connect: call<PlatformConnectRequest, PlatformConnectResult>(),
    logout: call<PlatformLogoutRequest, PlatformLogoutAnswer>(),
  },
};

export const telegram = {
  domain: 'telegram',
  members: {
    startPhone: call<{ token?: string; phone: string }, TelegramAnswer>('telegram:login-phone'),
    submitCode: call<{ token?: string; attemptId: string; code: string }, TelegramAnswer>('telegram:login-code'),
    submitPassword: call<{ token?: string; attemptId: string; password: string }, TelegramAnswer>(
      'telegram:login-password',
    ),
    cancel: call<{ token?: string; attemptId: string }, { ok: true } | TelegramRefusal>('telegram:login-cancel'),
  },
};
