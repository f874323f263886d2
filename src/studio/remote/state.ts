import type { StatePart } from '../runtime';
import type { GuestRelay } from './relay';

export type Relay = Record<string, unknown> & GuestRelay & { id: string; name: string; status: string; stage: string };

export type RemoteState = { relays: Relay[] };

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
