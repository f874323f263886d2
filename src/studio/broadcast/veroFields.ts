import { type DestinationVeroStatus, selectedDestinationIds } from '../destinations';
import type { StudioState } from '../runtime';
import { normalizeStreamQuality } from './qualityPresets';

/** The destinations for a restart: without those that were being removed, and with those that were being added. */
const stayingIds = ({ destinations, veroDestinationIds }: StudioState): string[] => {
  const idsWith = (wanted: DestinationVeroStatus) =>
    destinations.filter(({ veroStatus }) => veroStatus === wanted).map(({ id }) => id);
  const leaving = idsWith('stopping');
  const staying = [...new Set([...veroDestinationIds, ...idsWith('starting')])].filter((id) => !leaving.includes(id));
  return staying.length > 0 ? staying : veroDestinationIds;
};

const isComingBack = ({ recoveryBanner }: StudioState): boolean => recoveryBanner?.phase === 'recovering';

/** For a broadcast that was ended on purpose: there is nothing left to restart. */
export const NO_DESTINATIONS: Partial<StudioState> = { veroDestinationIds: [], veroSetup: null };

/** The operator has ended the broadcast. */
export const USER_STOPPED = 'USER_STOPPED';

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
 * The production as it was when the broadcast began, for a restart. Later choices are for the next broadcast. Two
 * changes do count: a corrected server or key, and the removal of a lost destination.
 */
export const asBegun = (state: StudioState): StudioState => ({
  ...state,
  ...state.veroSetup,
  destinations: state.destinations.map((one) => {
    const isWithdrawn = one.veroStatus === 'stopping' || (one.status === 'Offline' && !one.enabled);
    return { ...one, enabled: state.veroDestinationIds.includes(one.id) && !isWithdrawn };
  }),
});

/** `begun` is the production that goes out: the current state, or `asBegun` for a restart. */
export const startingVeroState = (state: StudioState, begun: StudioState): Partial<StudioState> => ({
  isStartingVero: true,
  veroStartedAt: null,
  veroFailure: null,
  veroDestinationIds: selectedDestinationIds(begun.destinations),
  veroSetup: { quality: normalizeStreamQuality(begun.quality), streamTitle: begun.streamTitle },
  // All of them are connected again, including lost ones.
  destinations: state.destinations.map((one) =>
    begun.destinations.some(({ id, enabled }) => enabled && id === one.id) ? { ...one, status: 'Ready' } : one,
  ),
  ...(!isComingBack(state) && { veroEndReason: '', receivedDestinationIds: [], veroGapSeconds: null }),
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
