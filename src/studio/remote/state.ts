import type { StatePart } from '../runtime';
import type { RelayRecord } from './relay';

export type RemoteState = { relays: RelayRecord[] };

declare module '../runtime/state' {
  interface StudioState extends RemoteState {}
}

export const remotePart: StatePart<RemoteState> = {
  initial: () => ({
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
