import type { StatePart } from '../runtime';
import type { RelayRecord } from './relay';
import { PLAIN_TILES, type RemoteTileMode } from './remoteLayers';

export type RemoteState = {
  relays: RelayRecord[];
  /** Guests whose network has dropped, with their last record. For a while, they keep their place and their look. */
  absentGuests: RelayRecord[];
  remoteTileMode: RemoteTileMode;
};

/** The guest whom a layer shows, also while their network has dropped. */
export const guestInLayer = (
  { relays, absentGuests }: Pick<RemoteState, 'relays' | 'absentGuests'>,
  { relayId }: { relayId?: string },
): RelayRecord | undefined => [...relays, ...absentGuests].find(({ id }) => id === relayId);

declare module '../runtime/state' {
  interface StudioState extends RemoteState {}
}

export const remotePart: StatePart<RemoteState> = {
  initial: () => ({
    absentGuests: [],
    remoteTileMode: PLAIN_TILES,
    relays: [
      {
        id: 'relay-multi',
        name: 'Multi-device production relay',
        sourceType: 'multi-device',
        status: 'waiting',
        viewerLabel: 'Multiple devices',
        deviceCount: 0,
        stage: 'hidden',
        enabled: false,
      },
    ],
  }),
};
