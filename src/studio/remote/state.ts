import type { StatePart } from '../runtime';
import type { RelayRecord } from './relay';

export type RemoteState = {
  relays: RelayRecord[];
  /** Guests whose network has dropped, as they were: for a while they keep their place, and look as before. */
  absentGuests: RelayRecord[];
};

declare module '../runtime/state' {
  interface StudioState extends RemoteState {}
}

export const remotePart: StatePart<RemoteState> = {
  initial: () => ({
    absentGuests: [],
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
