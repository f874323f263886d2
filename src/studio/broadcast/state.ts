import type { StatePart } from '../runtime';
import type { OutputQuality } from '../scenes';

/** What a broadcast keeps from its beginning, through every recovery. What is chosen later counts from the next one on. */
export type VeroSetup = { quality: OutputQuality; streamTitle: string };

export type BroadcastState = {
  veroStartedAt: number | null;
  veroSource: string | null;
  veroSetup: VeroSetup | null;
  /** For how long a page that died on air has left the audience alone, until the operator has read it. */
  veroGapSeconds: number | null;
  /** Why the last stream has ended: a wish, or the code of what failed. Empty for a start that got nowhere. */
  veroEndReason: string;
  broadcastSource: 'camera' | 'external';
  /** Recording starts with the next broadcast. */
  recordLocally: boolean;
};

declare module '../runtime/state' {
  interface StudioState extends BroadcastState {}
}

export const broadcastPart: StatePart<BroadcastState> = {
  initial: () => ({
    veroStartedAt: null,
    veroSource: null,
    veroSetup: null,
    veroGapSeconds: null,
    veroEndReason: '',
    broadcastSource: 'camera',
    recordLocally: false,
  }),
};
