/*
 * Builds complete records from defaults, with the caller's fields spread last so that a test
 * states only what matters to it. The defaults belong together: the platform destination, its
 * account and the account's entry share their ids, so they match each other until a test overrides
 * one.
 */
import type {
  ConnectedPlatformAccount,
  DestinationRecord,
  PlatformDestination,
} from '../../../bridge/broadcast/platforms';

/** Destinations and accounts for tests and for the gallery. */

export const rtmpDestination = (given: Partial<DestinationRecord> = {}): DestinationRecord => ({
  id: 'rtmp-rtmp-1',
  name: 'Town hall',
  type: 'rtmp',
  platform: 'rtmp',
  rtmpUrl: 'rtmp://127.0.0.1:1935/live',
  streamKey: 'hall-key',
  enabled: true,
  status: 'Ready',
  ...given,
});

/**
 * `accountId` and `externalId` repeat the ids in `connectedAccount` and `accountEntry`. Changing
 * one alone breaks the match between them.
 */
export const platformDestination = (given: Partial<DestinationRecord> = {}): DestinationRecord => ({
  id: 'youtube-uc1-1',
  name: 'YouTube - Harbour Nights',
  type: 'platform',
  platform: 'youtube',
  accountId: 'y1',
  accountName: 'Harbour Radio',
  destinationName: 'Harbour Nights',
  externalId: 'UC1',
  enabled: true,
  status: 'Ready',
  ...given,
});

export const accountEntry = (given: Partial<PlatformDestination> = {}): PlatformDestination => ({
  destinationId: 'UC1',
  destinationName: 'Harbour Nights',
  serviceName: 'Harbour Nights',
  userNames: 'harbournights',
  destinationType: 'channel',
  pictureURL: '',
  isAllowedStream: true,
  missingScopes: [],
  ...given,
});

/**
 * The merge is shallow: a given `destinations` list replaces the default entry and is not added to
 * it.
 */
export const connectedAccount = (given: Partial<ConnectedPlatformAccount> = {}): ConnectedPlatformAccount => ({
  accountId: 'y1',
  platform: 'youtube',
  email: 'studio@harbour.example',
  accountName: 'Harbour Radio',
  displayName: 'Harbour Radio',
  username: 'harbourradio',
  pictureURL: '',
  destinations: [accountEntry()],
  ...given,
});
