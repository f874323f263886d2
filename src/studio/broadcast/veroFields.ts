import { type DestinationVeroStatus, selectedDestinationIds } from '../destinations';
import type { StudioState } from '../runtime';
import { normalizeStreamQuality } from './qualityPresets';

/** A broadcast that comes back does so without those that were on their way out of it, and with those on their way in. */
const stayingIds = ({ destinations, veroDestinationIds }: StudioState): string[] => {
  const idsWith = (wanted: DestinationVeroStatus) =>
    destinations.filter(({ veroStatus }) => veroStatus === wanted).map(({ id }) => id);
  const leaving = idsWith('stopping');
  const staying = [...new Set([...veroDestinationIds, ...idsWith('starting')])].filter((id) => !leaving.includes(id));
  return staying.length > 0 ? staying : veroDestinationIds;
};

const isComingBack = ({ recoveryBanner }: StudioState): boolean => recoveryBanner?.phase === 'recovering';

/** A broadcast that has ended by somebody's will has no destinations that it could come back to. */
export const NOWHERE: Partial<StudioState> = { veroDestinationIds: [], veroSetup: null };

/** The operator has ended the broadcast. */
export const USER_STOPPED = 'USER_STOPPED';

/** What the state says once nothing goes out, however that came about. */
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
    // One that was lost is not ready because the others begin anew.
    const isSettled = destination.status === 'VERO' || (destination.enabled && !isComingBack(state));
    return isSettled ? { ...destination, status: 'Ready' } : destination;
  }),
});

/**
 * The production as the broadcast that comes back has begun. What has been chosen since, for the next one, stays out of
 * it; a server that has been corrected counts, and so does one that was taken out after it was lost.
 */
export const asBegun = (state: StudioState): StudioState => ({
  ...state,
  ...state.veroSetup,
  destinations: state.destinations.map((one) => {
    const isWithdrawn = one.veroStatus === 'stopping' || (one.status === 'Offline' && !one.enabled);
    return { ...one, enabled: state.veroDestinationIds.includes(one.id) && !isWithdrawn };
  }),
});

/** `begun` is what goes out: the state itself, or how it was when the broadcast began. */
export const startingVeroState = (state: StudioState, begun: StudioState): Partial<StudioState> => ({
  isStartingVero: true,
  veroStartedAt: null,
  veroFailure: null,
  veroDestinationIds: selectedDestinationIds(begun.destinations),
  veroSetup: { quality: normalizeStreamQuality(begun.quality), streamTitle: begun.streamTitle },
  // Lost or not, each is connected anew.
  destinations: state.destinations.map((one) =>
    begun.destinations.some(({ id, enabled }) => enabled && id === one.id) ? { ...one, status: 'Ready' } : one,
  ),
  ...(!isComingBack(state) && { veroEndReason: '', receivedDestinationIds: [], veroGapSeconds: null }),
});

/**
 * The service has the picture, which says nothing yet about anybody who receives it: until it says so, they are starting.
 * What it has reported as failed meanwhile stays so.
 */
export const confirmedVeroState = (state: StudioState): Partial<StudioState> => ({
  isStartingVero: false,
  isVero: true,
  veroStartedAt: Date.now(),
  veroSource: 'desktop',
  veroDestinationUpdating: false,
  destinations: state.destinations.map(({ veroStatus: _status, ...destination }) => {
    const isAwaited = state.veroDestinationIds.includes(destination.id) && destination.status !== 'Offline';
    return isAwaited ? { ...destination, veroStatus: 'starting' } : destination;
  }),
});
