import { expect, test } from 'vitest';
import type { DeviceEntry } from '../../capture';
import { createDefaultStudioState } from '../../studioState';
import { echoingOutput } from './echoOutput';

const speakers: DeviceEntry[] = [
  { deviceId: 'desk', label: 'Loudspeakers' },
  { deviceId: 'phones', label: 'Headphones', isHeadphones: true },
];

const hearsMic = { monitoringEnabled: true, channels: { Mic: { gain: 75, muted: false, listen: true } } };

test.each([
  ['loudspeakers', 'desk', {}, 'desk'],
  ['headphones', 'phones', {}, ''],
  ['an unplugged output', 'gone', {}, ''],
  ['an output on which the operator hears their own voice', 'desk', hearsMic, ''],
  ['the same with "Monitor" off', 'desk', { ...hearsMic, monitoringEnabled: false }, 'desk'],
])('of %s (%s, %j), the echo cancellation removes "%s" from the microphones', (_what, used, more, expected) => {
  const state = { ...createDefaultStudioState(null), speakers, selectedSpeakerId: used };
  expect(echoingOutput({ ...state, ...more })).toBe(expected);
});
