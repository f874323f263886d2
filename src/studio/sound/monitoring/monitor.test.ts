/*
 * Checks when a missing output reaches the state as an error. Each row patches its settings and
 * `devicesReady` into a store that the monitor watches, then reads `outputMonitoring` back. The
 * controller reports a lost output within the same call, so nothing is awaited.
 */
import { expect, test } from 'vitest';
import { createStore, patch } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createMixerChannelRecord } from '../channels';
import { createMonitor } from './monitor';

const film = createMixerChannelRecord({ type: 'media-audio' });

type Case = Pick<StudioState, 'monitoringEnabled' | 'channels'> & {
  selectedSpeakerId?: string;
  told: string | undefined;
};

test.each<Case>([
  { monitoringEnabled: true, channels: {}, told: 'sink-gone' },
  { monitoringEnabled: false, channels: { film }, told: 'sink-gone' },
  { monitoringEnabled: false, channels: {}, told: undefined },
  // The computer has no output.
  { monitoringEnabled: false, channels: { film }, selectedSpeakerId: '', told: undefined },
])('an unplugged output is reported if it is missed (%#)', ({ told, selectedSpeakerId = 'phones', ...given }) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), selectedSpeakerId });
  // The wanted output is gone or null in these rows, so the monitor never reaches `selectSink`,
  // and needs neither a tap nor an `Audio` element.
  const { dispose } = createMonitor({ store, mix: { tapBus: () => null }, addLog: () => {} });
  patch(store, { ...given, devicesReady: true });
  expect(store.getState().outputMonitoring.errorCode).toBe(told);
  // Without the film, nothing is missing.
  patch(store, { monitoringEnabled: false, channels: {} });
  expect(store.getState().outputMonitoring.phase).toBe('off');
  dispose();
});
