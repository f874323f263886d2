/*
 * Checks how the lists of devices are built from what browser and host report, and which device is
 * selected after a scan. Most tests are tables with one row per rule, fed with plain objects, so
 * no real device is opened. The cases for `scannedFields` start from the default state and
 * override just the fields that decide the outcome. Several rows differ in a single value, which
 * shows what tips the choice.
 */
import { expect, test } from 'vitest';
import { createDefaultStudioState } from '../../studioState';
import { deviceBusyNotice } from './busyNotice';
import { chosenDevice, listMediaDevices, pickDeviceId, scannedFields, withPorts } from './deviceLists';
import { findChosen } from './knownDevices';

/**
 * Without a label the id serves as one, so an entry without an id has no name either.
 */
const microphone = (deviceId: string, groupId: string, label = deviceId) =>
  ({ deviceId, groupId, label, kind: 'audioinput' }) as const;

// `default` and `communications` go because the real `usb` shares their group, and the second
// `usb` goes as a duplicate. The entry without an id stays, as no real device is in its group.
// Names are numbered before anything is removed, so the fifth microphone is "Microphone 5"
// although only two remain. The camera may share the id `usb`, because each kind is listed
// separately.
test('each device is listed once, with a name', () => {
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

// A listed preferred id wins, then a listed current one, then the first device. With an empty list
// nothing can be looked up, so the preferred id is taken unchecked, and the current one only if
// there is no preference.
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

test("the system's default is the device that it stands for, also beside a twin", () => {
  // `place` counts from 0 among the real devices named "Desk", so place 1 is `b`. It moves to the
  // front and the alias disappears. In the second call no real device shares the group of the
  // `default` entry, so that entry stays where it was.
  const devices = [microphone('default', '', 'Default'), ...['a', 'b', 'c'].map((id) => microphone(id, id, 'Desk'))];
  const { microphones } = listMediaDevices(devices, [{ kind: 'audioinput', label: 'Desk', place: 1 }]);
  expect(microphones.map(({ deviceId }) => deviceId)).toEqual(['b', 'a', 'c']);
  // If the system does not name its default, it has an entry of its own.
  expect(listMediaDevices(devices).microphones[0]?.deviceId).toBe('default');
});

// "Line" and "Headset" both share the group of the default entry, so the group alone cannot
// decide. "Default - Headset" ends with "Headset", which therefore comes first; the others keep
// their order.
test('in a browser, the default is found among the sockets of its sound card', () => {
  const sockets = ['Webcam', 'Line', 'Headset'].map((label) => microphone(label, label === 'Webcam' ? 'usb' : 'card'));
  const { microphones } = listMediaDevices([microphone('default', 'card', 'Default - Headset'), ...sockets]);
  expect(microphones.map(({ deviceId }) => deviceId)).toEqual(['Headset', 'Webcam', 'Line']);
});

const adapters = (...deviceIds: string[]) => deviceIds.map((deviceId) => ({ deviceId, label: 'USB Adapter' }));
/**
 * `hasTwin` is set by hand here; `listMediaDevices` sets it for a name that is shared or in
 * `twinNames`. It stops `findChosen` from accepting a sole match by its name alone.
 */
const twin = { deviceId: 'twin', label: 'USB Adapter', hasTwin: true };
/**
 * The arguments are the port of `old` and then that of its twin.
 */
const inPorts = (old: string, other: string) => [
  { ...twin, port: other },
  { ...twin, deviceId: 'old', port: old },
];
// `then` is the list when `old` was chosen, `now` the list in which it is searched for. In the
// first row the choice remembers port 1-1, where `twin` now sits, so the port outweighs the id. In
// the second nobody is in 1-1 and the id decides. Where neither port nor id settles it between
// equal names, the result is undefined rather than a guess.
test.each([
  ['in its port, under the id of its twin', inPorts('1-1', '1-2'), inPorts('1-2', '1-1'), 'twin'],
  ['by its id, if nothing is in its port', inPorts('1-1', '1-2'), inPorts('1-3', '1-2'), 'old'],
  [
    'by the id of a sound device, although the system speaks another language',
    [{ deviceId: 'old', label: 'Built-in Audio' }],
    [{ deviceId: 'old', label: 'Internes Audio', kind: 'audioinput' }],
    'old',
  ],
  ['under another id', adapters('old'), adapters('new'), 'new'],
  ['under its own', adapters('old'), adapters('new', 'old'), 'old'],
  ['not among twins', adapters('old'), adapters('new', 'newer'), undefined],
  ['not as its twin that was there before', adapters('old', 'twin'), [twin], undefined],
  ['not as another device', adapters('old'), [{ deviceId: 'room', label: 'Room' }], undefined],
])('a chosen device is found %s', (_how, then, now, found) => {
  expect(findChosen(now, chosenDevice(then, 'old'))?.deviceId).toBe(found);
});

// Ports are matched by position. In the first row the "Desk" entries give 1-2 and 1-1 for `a` and
// `b`; "Room" is skipped, and the alias gets no port. Three ports for two devices, or one port
// twice, leave the order uncertain, so no port is given at all.
test.each([
  ['in the order of equal names', ['Desk 1-2', 'Room 1-9', 'Desk 1-1'], ['1-2', '1-1', undefined]],
  ['not while the host lists one more', ['Desk 1-2', 'Desk 1-1', 'Desk 1-3'], [undefined, undefined, undefined]],
  ['not if two are in one port', ['Desk 1-2', 'Desk 1-2'], [undefined, undefined, undefined]],
])('ports are known %s', (_how, plugged, expected) => {
  const devices = [microphone('a', '', 'Desk'), microphone('b', '', 'Desk'), microphone('default', '', 'Desk')];
  const hosts = plugged.map((text) => text.split(' ')).map(([label = '', port = '']) => ({ label, port }));
  const listed = withPorts(
    devices,
    hosts.map((device) => ({ kind: 'audioinput', ...device })),
  );
  expect(listed.map(({ port }) => port)).toEqual(expected);
});

// A preferred speaker is returned even when it is not listed. With monitoring on, the selected one
// is kept; otherwise the first listed output, `room`, is used. The microphone stays `headset` in
// every row, although only `table` is listed, because `devicesReady` makes the selection binding.
test.each([
  ['the chosen headphones', { speaker: 'headphones' }, {}, 'headphones'],
  ['the default that is being heard', {}, { monitoringEnabled: true }, 'was default'],
  ['nothing that anybody hears', {}, {}, 'room'],
])('of %s that are gone, monitoring is then on "%s"', (_what, chosen, fields, expected) => {
  const before = { devicesReady: true, selectedMicrophoneId: 'headset', selectedSpeakerId: 'was default' };
  const state = { ...createDefaultStudioState(null), ...before, ...fields };
  const room = { deviceId: 'room', label: 'Room' };
  const table = { deviceId: 'table', label: 'Table' };
  const preferred = { camera: '', speaker: '', ...chosen };
  const scanned = scannedFields(state, { cameras: [], microphones: [table], speakers: [room] }, preferred);
  expect([scanned.selectedSpeakerId, scanned.selectedMicrophoneId]).toEqual([expected, 'headset']);
});

const film = { film: { gain: 75, muted: false, type: 'media-audio' } };
const headset = (deviceId: string) => ({ deviceId, label: 'Headset' });
const room = { deviceId: 'room', label: 'Room' };

// `usedSpeaker` is found again by its name, so the first row follows "Headset" from `music` to the
// new id `call`. Without monitoring, a headset that is still there lets the first output win; once
// it is missing, the film keeps the old id `music`.
test.each([
  ['"Monitor" finds its headset again after a change of profile', true, [room, headset('call')], 'call'],
  ['"Monitor" stays where it is when another output becomes the default', true, [room, headset('music')], 'music'],
  ['a film follows a new default', false, [room, headset('music')], 'room'],
  ['a film does not go on in the room when the headset is unplugged', false, [room], 'music'],
])('nobody has chosen an output: %s', (_what, monitoringEnabled, speakers, expected) => {
  const fields = { monitoringEnabled, channels: film, selectedSpeakerId: 'music' };
  const state = { ...createDefaultStudioState(null), devicesReady: true, ...fields };
  const lists = { cameras: [], microphones: [], speakers };
  const preferred = { camera: '', speaker: '', usedSpeaker: headset('music') };
  expect(scannedFields(state, lists, preferred).selectedSpeakerId).toBe(expected);
});

// Both rows have the same state; only `isTakingOver` differs. Without it the missing `headset` is
// not binding, and `piano` belongs to the Piano channel, which leaves `table`.
test.each([
  ['a page that takes over a webinar waits for the microphone that is away', true, 'headset'],
  ['a Studio that starts takes the first one that no other channel has', false, 'table'],
])('%s', (_what, isTakingOver, expected) => {
  const channels = { Piano: { gain: 75, muted: true, sourceId: 'piano' } };
  const chosenMicrophone = { deviceId: 'headset', label: 'Headset' };
  const chosen = { chosenMicrophone, selectedMicrophoneId: 'headset' };
  const state = { ...createDefaultStudioState(null), ...chosen, channels };
  const microphones = ['piano', 'table'].map((deviceId) => ({ deviceId, label: deviceId }));
  const saved = { camera: '', speaker: '' };
  const lists = { cameras: [], microphones, speakers: [] };
  expect(scannedFields(state, lists, saved, isTakingOver).selectedMicrophoneId).toBe(expected);
});

// `known` is the id in the list before the scan; undefined means that the list was empty. An empty
// selection counts as a choice only if an entry with an id was there to be chosen, which is true
// of the first row alone.
test.each([
  ['after "No microphone selected" the next scan chooses none either', 'table', ''],
  ['the first one that is plugged in is the chosen one', undefined, 'table'],
  ['a browser that has just allowed microphones names them for the first time', '', 'table'],
])('%s', (_what, known, expected) => {
  const listed = (deviceId: string) => [{ deviceId, label: 'Table' }];
  const before = {
    devicesReady: true,
    selectedMicrophoneId: '',
    microphones: known === undefined ? [] : listed(known),
  };
  const state = { ...createDefaultStudioState(null), ...before };
  const lists = { cameras: [], microphones: listed('table'), speakers: [] };
  const saved = { camera: '', speaker: '' };
  expect(scannedFields(state, lists, saved).selectedMicrophoneId).toBe(expected);
});

// Blank names are left out, so the second row reads "A". The last column is compared both ways:
// advice about an audio interface must appear in the last two rows and be absent from the first
// two.
test.each([
  ['camera', [], 'Apollo Cam', 'another program', false],
  ['microphone', ['A', ''], 'Revolt Webcam', 'A', false],
  ['microphone', ['A', 'B'], 'Focusrite USB', 'A and B', true],
  ['microphone', ['A', 'B', 'C'], 'Line (UMC202)', 'A, B and C', true],
] as const)('a busy %s held by %j, called %s', (kind, names, label, holders, isAdvised) => {
  const { text } = deviceBusyNotice(kind, names, label);
  expect(text).toContain(`being used by ${holders}. Close it`);
  expect(text.includes('an audio interface')).toBe(isAdvised);
});
