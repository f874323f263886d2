/*
 * Checks which output the echo cancellation is given: headphones are found but passed over for
 * their flag, while "gone" matches no entry in the list of speakers.
 */
import { expect, test } from 'vitest';
import type { DeviceEntry } from '../../capture';
import { echoingOutput } from './echoOutput';

const speakers: DeviceEntry[] = [
  { deviceId: 'desk', label: 'Loudspeakers' },
  { deviceId: 'phones', label: 'Headphones', isHeadphones: true },
];

test.each([
  ['loudspeakers', 'desk', 'desk'],
  ['headphones', 'phones', ''],
  ['an unplugged output', 'gone', ''],
])('of %s (%s), the echo cancellation removes "%s" from the microphones', (_what, used, expected) => {
  expect(echoingOutput({ speakers, selectedSpeakerId: used })).toBe(expected);
});
