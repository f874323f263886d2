/*
 * Works out, from accounts, connections and saved destinations, what the hub shows for each
 * platform. hubPlatformTiles walks the catalogue in its own order, has tileOf build a tile for
 * each key, and then drops tiles that offer nothing to do. The texts come from the naming helpers,
 * so an id-like name does not reach the label. Nothing is stored: the same state gives the same
 * tiles.
 */
import { isDestinationPlatform } from '../../../../bridge/broadcast/platformTable';
import { counted } from '../../../ui';
import type { StudioState } from '../../runtime';
import { DESTINATION_PLATFORMS, platformLabel } from '../platforms/catalogue';
import { firstPresent } from '../records/texts';
import { accountDisplayName, accountHandle, accountPicture, readableNameOr } from './readableNames';

type Known = Pick<StudioState, 'platformAccounts' | 'platformConnections' | 'destinations'>;

/**
 * A saved destination counts as a connection for RTMP alone, which needs no account. The other
 * platforms need an account here, while a tile's isConnected also accepts a connection flag or a
 * saved record. A key that is no destination platform gives false.
 */
export const isHubPlatformConnected = (state: Omit<Known, 'platformConnections'>, key: string): boolean =>
  isDestinationPlatform(key) &&
  (state.platformAccounts.some(({ platform }) => platform === key) ||
    (key === 'rtmp' && state.destinations.some(({ platform }) => platform === 'rtmp')));

export type PlatformTile = {
  key: string;
  name: string;
  isConnected: boolean;
  selectedCount: number;
  picture: string;
  pictureName: string;
  /** The account's name and its state, or what the button will do. */
  line: string;
  verb: 'Manage' | 'Add' | 'Connect';
};

const tileOf = ({ platformAccounts, platformConnections, destinations }: Known, key: string): PlatformTile => {
  const name = platformLabel(key);
  const accounts = platformAccounts.filter(({ platform }) => platform === key);
  const records = destinations.filter(({ platform }) => platform === key);
  const selectedCount = records.filter(({ enabled }) => enabled).length;
  // One of the three signals is enough, so a connected tile may have no account and no record to
  // take its name or picture from.
  const isConnected = Boolean(platformConnections[key]) || accounts.length > 0 || records.length > 0;
  const [account] = accounts;
  const [record] = records;

  // The first account speaks for the platform, and Instagram prefers its handle. Without an
  // account the first record is used, and an id-like name there leaves the label empty.
  const label = account
    ? (key === 'instagram' && accountHandle(account)) || accountDisplayName(account, name)
    : readableNameOr(firstPresent(record?.destinationName, record?.serviceName, record?.name), '');
  // Three accounts whose first is called Harbour give "Harbour +2". Without a label the number of
  // accounts is shown instead, except for RTMP, whose empty text is filtered out of the line.
  const accountText =
    (accounts.length > 1 && label ? `${label} +${accounts.length - 1}` : label) ||
    (key === 'rtmp' ? '' : counted(accounts.length, 'connected account'));
  const start = key === 'rtmp' ? `Add ${name}` : `Connect to ${name}`;
  // A record on air outranks the selection: with two selected and one of them on air, the line
  // says "Broadcasting to", not "Selected".
  const running = () => {
    if (records.some(({ status }) => status === 'VERO')) return `Broadcasting to ${name}`;
    return selectedCount > 0 ? 'Selected' : `Start broadcasting to ${name}`;
  };

  return {
    key,
    name,
    isConnected,
    selectedCount,
    picture: firstPresent(account && accountPicture(account), record?.destinationPictureURL, record?.accountPictureURL),
    pictureName: `${label || name} profile`,
    line: isConnected ? [accountText, running()].filter(Boolean).join(' · ') : start,
    verb: isConnected ? 'Manage' : key === 'rtmp' ? 'Add' : 'Connect',
  };
};

/** If accounts cannot be connected here, leaves out the platforms that have nothing to manage. */
export const hubPlatformTiles = (state: Known, canConnect: boolean): PlatformTile[] =>
  DESTINATION_PLATFORMS.map((key) => tileOf(state, key)).filter(
    ({ key, isConnected }) => canConnect || key === 'rtmp' || isConnected,
  );
