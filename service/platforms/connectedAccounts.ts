/*
 * Keeps the platform accounts of each user in a data file, together with the destinations they can
 * stream to. Connecting makes up an account with destinations that suit the platform, without
 * asking the platform itself. Lookups go through `of`, and changes replace the user's whole list
 * while leaving other users alone. Only the switch for stuck disconnecting lives in memory, and it
 * applies to all users.
 */
import { newId } from '../accounts/accounts';
import type { DataFile } from '../data/dataFile';

export type PlatformDestination = {
  destinationId: string;
  destinationName: string;
  destinationType: 'profile' | 'page' | 'organization' | 'channel' | 'event' | 'custom' | 'group';
  pictureURL: string;
  isAllowedStream: boolean;
  /**
   * What the account would still have to permit. In the accounts for trying, it is filled where
   * `isAllowedStream` is false.
   */
  missingScopes: string[];
  /** The address of its broadcasts, with the stream key. Never leaves the service. */
  rtmpUrl: string;
};

export type ConnectedAccount = {
  accountId: string;
  platform: string;
  displayName: string;
  username: string;
  email: string;
  pictureURL: string;
  destinations: PlatformDestination[];
};

/**
 * `given` is spread last, so it replaces the defaults. A `destinationId` in it would not reach
 * `rtmpUrl`, which is built from the new id; the callers here give none.
 */
const destination = (
  rtmpAddress: string,
  given: Pick<PlatformDestination, 'destinationName' | 'destinationType'> & Partial<PlatformDestination>,
): PlatformDestination => {
  // Made first because it is used twice: as the id and as the last part of `rtmpUrl`. One slash at
  // the end of the address is dropped, so `live/` and the id `7` give `live/7`.
  const destinationId = newId();
  return {
    destinationId,
    pictureURL: '',
    isAllowedStream: true,
    missingScopes: [],
    rtmpUrl: `${rtmpAddress.replace(/\/$/, '')}/${destinationId}`,
    ...given,
  };
};

/** Two typical accounts. All their destinations lead to one RTMP server. */
const accountsForTrying = (rtmpAddress: string): ConnectedAccount[] => [
  {
    accountId: newId(),
    platform: 'youtube',
    displayName: 'Harbour Radio',
    username: 'harbourradio',
    email: 'studio@harbour-radio.example',
    pictureURL: '',
    destinations: [
      destination(rtmpAddress, { destinationName: 'Harbour Radio', destinationType: 'channel' }),
      destination(rtmpAddress, { destinationName: 'Harbour Radio Extra', destinationType: 'channel' }),
    ],
  },
  {
    accountId: newId(),
    platform: 'facebook',
    displayName: 'Mara Lind',
    username: 'mara.lind',
    email: 'mara@harbour-radio.example',
    pictureURL: '',
    destinations: [
      destination(rtmpAddress, { destinationName: 'Mara Lind', destinationType: 'profile' }),
      destination(rtmpAddress, { destinationName: 'Harbour Festival', destinationType: 'page' }),
      destination(rtmpAddress, {
        destinationName: 'Harbour Town',
        destinationType: 'page',
        isAllowedStream: false,
        missingScopes: ['publish_video'],
      }),
    ],
  },
];

type DestinationType = PlatformDestination['destinationType'];
/** The kinds of destinations on each platform. Other platforms need a server and a stream key from the operator. */
const OFFERED: Readonly<Record<string, readonly DestinationType[]>> = {
  youtube: ['channel'],
  twitch: ['channel'],
  kick: ['channel'],
  facebook: ['profile', 'page'],
  linkedin: ['profile', 'organization'],
  telegram: ['profile', 'channel'],
};

type Person = { fullName: string; email: string; rtmpAddress: string };

/** The platform accounts that each account has connected. */
export const createConnectedAccounts = (file: DataFile<Record<string, ConnectedAccount[]>>) => {
  // A user without an entry has an empty list, so callers need no check of their own.
  const of = (userId: string): ConnectedAccount[] => file.read()[userId] ?? [];
  const update = (userId: string, accounts: ConnectedAccount[]) =>
    file.update((content) => ({ ...content, [userId]: accounts }));
  // Not written to the file, so it is off again whenever this store is created.
  let isStuck = false;
  return {
    of,
    /** The same person on the same platform is one account, however often they connect it. */
    connect: (userId: string, platform: string, { fullName, email, rtmpAddress }: Person): string => {
      // The name decides, not the email address. Somebody who connects under a changed name gets a
      // second account.
      const isSame = (account: ConnectedAccount) => account.platform === platform && account.displayName === fullName;
      const known = of(userId).find(isSame);
      // The known account stays as it is, with its ids and stream addresses, even if another
      // `rtmpAddress` is given this time.
      if (known) return known.accountId;
      const accountId = newId();
      // For Ana on `facebook` this makes a profile named `Ana` and a page named `Ana page`. A
      // platform that is not in `OFFERED` still gets its account, but with no destinations.
      const destinations = (OFFERED[platform] ?? []).map((destinationType) =>
        destination(rtmpAddress, {
          destinationName: destinationType === 'profile' ? fullName : `${fullName} ${destinationType}`,
          destinationType,
        }),
      );
      // Each run of other characters becomes one dot, so `Ana  Lee` gives `ana.lee`. Letters with
      // accents count as other characters too: `Zoë Hart` gives `zo.hart`.
      const username = fullName.toLowerCase().replace(/\W+/g, '.');
      const account = { accountId, platform, displayName: fullName, username, email, pictureURL: '', destinations };
      update(userId, [...of(userId), account]);
      return accountId;
    },
    // The platform may come in any case, such as `YouTube`, because stored names like `youtube`
    // are compared in lower case. Platform and id must both match; if nothing does, the list stays
    // the same and no error is thrown.
    disconnect: (userId: string, platformName: string, accountId: string): void => {
      const isMeant = (account: ConnectedAccount) =>
        account.platform === platformName.toLowerCase() && account.accountId === accountId;
      if (!isStuck)
        update(
          userId,
          of(userId).filter((account) => !isMeant(account)),
        );
    },
    /** Says whether one of these destinations belongs to the connected account. */
    holds: (userId: string, accountId: string, wanted: readonly { destinationId: string }[]): boolean =>
      of(userId)
        .filter((account) => account.accountId === accountId)
        .flatMap(({ destinations }) => destinations)
        .some(({ destinationId }) => wanted.some((one) => one.destinationId === destinationId)),
    /** Makes disconnecting report success without doing anything. */
    setStuck: (given: boolean): void => {
      isStuck = given;
    },
    // Replaces whatever the user had connected and makes new ids each time, so ids from an earlier
    // call are no longer found.
    giveForTrying: (userId: string, rtmpAddress: string): void =>
      file.update((content) => ({ ...content, [userId]: accountsForTrying(rtmpAddress) })),
    // Searches all accounts of this one user, so the id of somebody else's destination gives
    // `undefined`. The result includes `rtmpUrl` with the stream key, and `isAllowedStream` is
    // left for the caller to check.
    findDestination: (userId: string, destinationId: string): PlatformDestination | undefined =>
      of(userId)
        .flatMap(({ destinations }) => destinations)
        .find((candidate) => candidate.destinationId === destinationId),
  };
};
export type ConnectedAccounts = ReturnType<typeof createConnectedAccounts>;
