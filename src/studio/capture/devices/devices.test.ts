import { expect, test } from 'vitest';
import { createDefaultStudioState } from '../../runtime';
import { deviceBusyNotice } from './busyNotice';
import { listMediaDevices, pickDeviceId, scannedFields } from './deviceLists';

const microphone = (deviceId: string, groupId: string, label = deviceId) =>
  ({ deviceId, groupId, label, kind: 'audioinput' }) as const;

test('a device is listed once, under a name', () => {
  const { microphones, cameras } = listMediaDevices([
    microphone('default', 'desk'),
    microphone('communications', 'desk'),
    microphone('usb', 'desk', ' Desk '),
    microphone('usb', 'desk'),
    microphone('', 'elsewhere'),
    { deviceId: 'usb', groupId: 'desk', label: '', kind: 'videoinput' },
  ]);
  expect(microphones.map(({ label }) => label)).toEqual(['Desk', 'Microphone 5']);
  expect(cameras.map(({ label }) => label)).toEqual(['Camera 1']);
});

test.each([
  [['a', 'b', 'c'], 'b', 'c', 'c'],
  [['a', 'b'], 'b', 'gone', 'b'],
  [['a', 'b'], 'gone', 'gone too', 'a'],
  [[], 'b', 'c', 'c'],
  [[], 'b', '', 'b'],
])('of %j, with %s chosen and "%s" preferred, it is %s', (ids, current, preferred, expected) => {
  const devices = ids.map((deviceId) => ({ deviceId, label: deviceId }));
  expect(pickDeviceId(devices, current, preferred)).toBe(expected);
});

test('headphones that are gone are not replaced by the loudspeakers', () => {
  const state = { ...createDefaultStudioState(null), selectedSpeakerId: 'headphones' };
  const lists = { cameras: [], microphones: [], speakers: [{ deviceId: 'room', label: 'Room' }] };
  const preferred = { camera: '', microphone: '', audioInterface: '', speaker: 'headphones' };
  expect(scannedFields(state, lists, preferred).selectedSpeakerId).toBe('');
});

test.each([
  ['camera', [], 'Apollo Cam', 'another program', false],
  ['microphone', ['A', ''], 'Revolt Webcam', 'A', false],
  ['microphone', ['A', 'B'], 'Focusrite USB', 'A and B', true],
  ['microphone', ['A', 'B', 'C'], 'Line (UMC202)', 'A, B and C', true],
] as const)('a busy %s held by %j, called %s', (kind, names, label, holders, isAdvised) => {
  const { text } = deviceBusyNotice(kind, names, label);
  expect(text).toContain(`being used by ${holders}. Close it`);
  expect(text.includes('On an audio interface')).toBe(isAdvised);
});
