import type { StatePart } from '../runtime';
import type { OutputQuality } from '../scenes';

/**
 * The settings that a broadcast keeps from its start through every recovery. Later changes apply to the next broadcast.
 */
export type VeroSetup = { quality: OutputQuality; streamTitle: string };

export type BroadcastState = {
  veroStartedAt: number | null;
  veroSource: string | null;
  veroSetup: VeroSetup | null;
  /** How long viewers saw nothing after a page died on air, until the operator closes the notice. */
  veroGapSeconds: number | null;
  /**
   * Why the last broadcast ended: the operator's wish, or the code of the failure. Empty if a start never got on air.
   */
  veroEndReason: string;
  /** Whether a recording starts with each broadcast. */
  recordLocally: boolean;
};

declare module '../runtime/state' {
  interface StudioState extends BroadcastState {}
}

export const broadcastPart: StatePart<BroadcastState, 'recordLocally'> = {
  initial: () => ({
    veroStartedAt: null,
    veroSource: null,
    veroSetup: null,
    veroGapSeconds: null,
    veroEndReason: '',
    recordLocally: false,
  }),
  saved: ['recordLocally'],
  restore: ({ recordLocally }) => ({ recordLocally: recordLocally === true }),
};
