import type { DestinationRecord } from '../destinations';
import type { StudioState } from '../runtime';
import { normalizeStreamQuality } from './qualityPresets';

const noAudience = () => ({
  chatData: [],
  viewCount: {},
  reactionCount: 0,
  sessionAnalytics: { peakViewers: 0, chatMessagesTotal: 0, viewerSamples: [] },
});

/** What the state says once nothing goes out, however that came about. */
export const initialVeroState = (destinations: readonly DestinationRecord[]): Partial<StudioState> => ({
  ...noAudience(),
  isVero: false,
  isStartingVero: false,
  veroStartedAt: null,
  veroStreamId: '',
  veroSource: null,
  remoteVeroPlaybackUrl: '',
  veroDestinationIds: [],
  reconnectingDestinationIds: [],
  veroDestinationUpdating: false,
  chatSocketStatus: 'idle',
  streamMetrics: { fps: 0, bitrateKbps: 0, speed: '0x', time: '00:00:00.00' },
  destinations: destinations.map(({ veroStatus: _status, veroError: _error, ...destination }) =>
    destination.enabled || destination.status === 'VERO' ? { ...destination, status: 'Ready' } : destination,
  ),
});

export const startingVeroState = ({ destinations }: StudioState): Partial<StudioState> => ({
  isStartingVero: true,
  veroStartedAt: null,
  veroFailure: null,
  destinations: destinations.map((one) => (one.enabled ? { ...one, status: 'Ready' } : one)),
});

/** Only what the service was asked to send to is on air, and of that not what it has reported as failed meanwhile. */
export const confirmedVeroState = (state: StudioState, veroDestinationIds: string[]): Partial<StudioState> => ({
  ...noAudience(),
  quality: normalizeStreamQuality(state.quality),
  isStartingVero: false,
  isVero: true,
  veroStartedAt: Date.now(),
  veroSource: 'desktop',
  remoteVeroPlaybackUrl: '',
  veroDestinationIds,
  veroDestinationUpdating: false,
  destinations: state.destinations.map(({ veroStatus: _status, ...destination }) =>
    veroDestinationIds.includes(destination.id) && destination.status !== 'Offline'
      ? { ...destination, status: 'VERO' }
      : destination,
  ),
});
