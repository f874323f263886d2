/*
 * Converts stored destinations into the items that the media API expects. Disabled and empty
 * entries are filtered out, the platform gets its media API name, and the record's `type` decides
 * which of two builders makes the item. RTMP items carry a server address and a stream key, while
 * platform items carry an account and a destination id. Both builders use the same function for
 * `platformType`, so a new platform has to be sorted there.
 */
import type { DestinationRecord } from '../../bridge/broadcast/platforms';
import { desktopPlatformToMobilePlatform, normalizePlatformKey } from './platformKeys';
import { bestDisplayText } from './readableText';

/** A destination in the format of the media API. `key` and `streamKey` contain the stream key, so never log it. */
export type MediaSelectedDestination = {
  /**
   * Tells the items of one broadcast apart. For RTMP it joins platform, account, address and
   * stream key; for a platform it is the external id, with the record's id and then the shown name
   * as fallbacks.
   */
  key: string;
  /**
   * Absent for a custom server, which belongs to no account.
   */
  accountId?: string;
  isSelected: true;
  destinationId?: string;
  platform: string;
  platformType: 'accountWithRTMP' | 'custom' | 'accountsWithDestinations' | 'accounts';
  destinationName: string;
  serviceName: string;
  userNames: string;
  serverURL?: string;
  streamKey?: string;
  pictureURL: string;
  /**
   * Set on platform items only, as is `destinationType`.
   */
  isAllowedStream?: true;
  destinationType?: string;
};

/** Records may come from older pages, so any field may be missing. */
type Given = Partial<DestinationRecord> & { accountDisplayName?: string; destinationId?: string };

/**
 * These two are streamed to with a stream key but still belong to an account. Normalizing first
 * makes spellings such as 'Tik Tok' count too.
 */
const isAccountWithRtmp = ({ platform }: Given) => ['instagram', 'tiktok'].includes(normalizePlatformKey(platform));

/**
 * The order matters: an Instagram record of type `rtmp` must become `accountWithRTMP`, and
 * checking the type first would make it `custom`.
 */
export const desktopPlatformTypeToMobileType = (destination: Given): MediaSelectedDestination['platformType'] => {
  if (isAccountWithRtmp(destination)) return 'accountWithRTMP';
  if (destination.type === 'rtmp') return 'custom';
  // On these platforms one account can hold several places to stream to, such as pages or groups.
  const hasDestinations = ['facebook', 'linkedin', 'telegram'].includes(normalizePlatformKey(destination.platform));
  return hasDestinations ? 'accountsWithDestinations' : 'accounts';
};

const rtmpItem = (destination: Given, platform: string): MediaSelectedDestination => {
  // Goes into the key in every case, but is sent as a field only for Instagram and TikTok.
  const accountId = String(destination.accountId ?? '');
  const name = destination.destinationName || destination.name || platform;
  // Address and stream key are trimmed before the key is built, so stray spaces don't turn one
  // server into two.
  const serverURL = String(destination.rtmpUrl ?? '').trim();
  const streamKey = String(destination.streamKey ?? '').trim();
  return {
    key: `${platform}:rtmp:${accountId}:${serverURL}:${streamKey}`,
    ...(isAccountWithRtmp(destination) && { accountId }),
    isSelected: true,
    // The server uses this id when it reports a failure. Otherwise it would invent one that nobody knows.
    ...(destination.id && { destinationId: destination.id }),
    platformType: desktopPlatformTypeToMobileType(destination),
    platform,
    destinationName: name,
    serviceName: name,
    serverURL,
    streamKey,
    userNames: name,
    pictureURL: destination.destinationPictureURL || destination.accountPictureURL || '',
  };
};

const platformItem = (destination: Given, platform: string): MediaSelectedDestination => {
  const { externalId, destinationId, id, accountId, accountName, accountDisplayName } = destination;
  const { destinationName, serviceName, name, userNames } = destination;
  // Takes the first text that doesn't look like an internal id. The platform stands last, so a
  // record with nothing but '123456789012' as its name is shown under the platform's name.
  const shownName = bestDisplayText(
    destinationName,
    serviceName,
    name,
    userNames,
    accountDisplayName,
    accountName,
    platform,
  );
  // Without an external id or a record id, the shown name becomes the key, so two such records
  // with the same name would share it.
  return {
    key: String(externalId || id || shownName),
    accountId: accountId || accountName || '',
    isSelected: true,
    destinationId: externalId || destinationId || id || '',
    platform,
    platformType: desktopPlatformTypeToMobileType(destination),
    destinationName: shownName,
    serviceName: shownName,
    userNames: shownName,
    pictureURL: destination.destinationPictureURL || destination.accountPictureURL || '',
    isAllowedStream: true,
    destinationType: destination.destinationType || 'custom',
  };
};

/** Converts the enabled destinations, in their order, for the media API. */
export const buildSelectedDestinationsForMedia = (
  destinations: readonly (Given | null | undefined)[] = [],
): MediaSelectedDestination[] =>
  destinations
    .filter((destination): destination is Given => Boolean(destination) && destination?.enabled !== false)
    .map((destination) => {
      // A record without a platform falls back to its type, so a bare `rtmp` record still gets the
      // name 'Custom RTMP'.
      const platform = desktopPlatformToMobilePlatform(destination.platform || destination.type);
      return destination.type === 'rtmp' ? rtmpItem(destination, platform) : platformItem(destination, platform);
    });
