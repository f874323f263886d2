import { type DestinationRecord, selectedDestinationIds, withoutWaiting } from '../destinations';
import { isBroadcasting, type StudioState } from '../runtime';
import type { OutputQuality } from '../scenes';
import { normalizeStreamQuality } from './qualityPresets';
import { sentTitle } from './start/startConfig';

/** The operator has taken it out of the running broadcast. */
export const isTakenOut = ({ veroStatus }: DestinationRecord): boolean =>
  veroStatus === 'stopping' || veroStatus === 'stopped';

/** The destinations for a restart: without those that were taken out, and with those that were being added. */
const stayingIds = ({ destinations, veroDestinationIds }: StudioState): string[] => {
  const idsOf = (isMeant: (one: DestinationRecord) => boolean) => destinations.filter(isMeant).map(({ id }) => id);
  const added = idsOf(({ veroStatus }) => veroStatus === 'starting');
  const leaving = idsOf(isTakenOut);
  const staying = [...new Set([...veroDestinationIds, ...added])].filter((id) => !leaving.includes(id));
  return staying.length > 0 ? staying : veroDestinationIds;
};

const isComingBack = ({ recoveryBanner }: StudioState): boolean => recoveryBanner?.phase === 'recovering';

/** A broadcast keeps the quality that it began with. Off air, this is the quality of the next one. */
export const sentQuality = (state: StudioState): OutputQuality =>
  (isBroadcasting(state) && state.veroSetup?.quality) || state.quality;

/** For a broadcast that was ended on purpose: there is nothing left to restart. */
export const NO_DESTINATIONS: Partial<StudioState> = { veroDestinationIds: [], veroSetup: null };

/** The operator has ended the broadcast. */
export const USER_STOPPED = 'USER_STOPPED';
/** The computer has slept through it. */
export const SLEPT = 'COMPUTER_SLEPT';

/** The state when nothing goes out, whatever the reason. */
export const initialVeroState = (state: StudioState): Partial<StudioState> => ({
  isVero: false,
  isStartingVero: false,
  veroStartedAt: null,
  veroStreamId: '',
  veroSource: null,
  reconnectingDestinationIds: [],
  veroDestinationUpdating: false,
  veroDestinationIds: stayingIds(state),
  chatSocketStatus: 'idle',
  streamMetrics: { fps: 0, bitrateKbps: 0, time: '00:00:00.00' },
  destinations: state.destinations.map(({ veroStatus: _status, veroError: _error, ...destination }) => {
    // A restart of the others does not make a lost destination ready.
    const isSettled = destination.status === 'VERO' || (destination.enabled && !isComingBack(state));
    return isSettled ? { ...destination, status: 'Ready' } : destination;
  }),
});

/**
 * The production as it was when the broadcast began, for a restart. Later choices are for the next broadcast. Three
 * changes do count: those that were applied, a corrected server or key, and the removal of a lost destination.
 */
export const asBegun = (state: StudioState): StudioState => ({
  ...state,
  ...state.veroSetup,
  destinations: state.destinations.map((one) => ({
    ...one,
    enabled: state.veroDestinationIds.includes(one.id) && !isTakenOut(one),
  })),
});

/** For a restart by hand. Only the format is locked: a weak line may need a smaller picture. */
export const asRestarted = (state: StudioState): StudioState => {
  const begun = asBegun(state);
  return { ...begun, quality: { ...state.quality, orientation: begun.quality.orientation } };
};

/** `begun` is the production that goes out: the current state, or that of the last start. */
export const startingVeroState = (
  state: StudioState,
  begun: StudioState,
  isNewShow: boolean,
): Partial<StudioState> => ({
  isStartingVero: true,
  veroStartedAt: null,
  veroFailure: null,
  veroDestinationIds: selectedDestinationIds(begun.destinations),
  veroSetup: { quality: normalizeStreamQuality(begun.quality), streamTitle: sentTitle(begun) },
  // All of them are connected again, including lost ones.
  destinations: state.destinations.map((one) =>
    begun.destinations.some(({ id, enabled }) => enabled && id === one.id)
      ? { ...withoutWaiting(one), status: 'Ready' }
      : one,
  ),
  ...(isNewShow && { receivedDestinationIds: [], keptDestinationIds: [] }),
  // The sleep has ended the show before, and is no reason why this start may fail.
  ...((isNewShow || state.veroEndReason === SLEPT) && { veroEndReason: '' }),
  ...(!isComingBack(state) && { veroGapSeconds: null }),
});

/**
 * The service has the picture, but has not confirmed any destination yet, so they all count as starting. Those that it
 * has reported as failed stay failed.
 */
export const confirmedVeroState = (state: StudioState): Partial<StudioState> => ({
  isStartingVero: false,
  isVero: true,
  veroStartedAt: Date.now(),
  lastShowTitle: asBegun(state).streamTitle,
  veroSource: 'desktop',
  veroDestinationUpdating: false,
  destinations: state.destinations.map(({ veroStatus: _status, ...destination }) => {
    const isAwaited = state.veroDestinationIds.includes(destination.id) && destination.status !== 'Offline';
    return isAwaited ? { ...destination, veroStatus: 'starting' } : destination;
  }),
});
