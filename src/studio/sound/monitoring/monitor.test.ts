import { expect, test } from 'vitest';
import { createStore, patch } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createMixerChannelRecord } from '../channels';
import { createMonitor } from './monitor';

const film = createMixerChannelRecord({ type: 'media-audio' });

test.each<Pick<StudioState, 'monitoringEnabled' | 'channels'> & { told: string | undefined }>([
  { monitoringEnabled: true, channels: {}, told: 'sink-gone' },
  { monitoringEnabled: false, channels: { film }, told: 'sink-gone' },
  { monitoringEnabled: false, channels: {}, told: undefined },
])('an unplugged output is reported if the operator would hear something there (%#)', ({ told, ...given }) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), selectedSpeakerId: 'phones' });
  const { dispose } = createMonitor({ store, mix: { tapBus: () => null }, addLog: () => {} });
  patch(store, { ...given, devicesReady: true });
  expect(store.getState().outputMonitoring.errorCode).toBe(told);
  // Without the film, nothing is missing.
  patch(store, { monitoringEnabled: false, channels: {} });
  expect(store.getState().outputMonitoring.phase).toBe('off');
  dispose();
});
