/*
 * Runs the Mic and the added inputs together against simulated devices, to check which device ends
 * up on which channel after unplugging, returning, failing or a change of settings. The store,
 * channel book, sound inputs and route guard are the real ones; `getUserMedia`, the storage and
 * the recovery are replaced. A test plays an unplugging in two steps, as a browser reports it:
 * `unplug` ends the track, then `scan` changes the list of devices and tells both parts. Results
 * are read from the tracks that are still live, and from the channels and notices in the store.
 */
import { expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { createNotices, type StudioState, type StudioSystem } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { withSystem } from '../../systems';
import { createChannelBook } from '../channelBook';
import { createSoundInputs } from '../graph/soundInputs';
import { hearingOf } from '../hearing.fixture';
import { soundAlertOf } from '../mixer/SoundAlert';
import type { Recovery } from './bringBackDevice';
import { createDeviceChannels } from './deviceChannels';
import type { InputTools } from './inputTools';
import { createMicrophone } from './microphone';
import { createRouteGuard } from './routeGuard';

type Asked = { deviceId: { exact: string }; echoCancellation?: boolean };

/**
 * Has just what the tests need of a track. The settings repeat what was asked for, so a test can
 * tell with which constraints a track was opened.
 */
const openTrack = ({ deviceId: { exact: deviceId }, echoCancellation }: Asked) => {
  const track = Object.assign(new EventTarget(), {
    id: crypto.randomUUID(),
    readyState: 'live',
    getSettings: () => ({ deviceId, echoCancellation }),
    // As in a browser, `stop` fires no `ended` event. Otherwise, closing an input on purpose would
    // look like losing the device.
    stop: () => Object.assign(track, { readyState: 'ended' }),
  });
  return track;
};

/** Two inputs of one sound card. The first is the microphone. */
const deskWithMicrophone = async () => {
  // What `getUserMedia` can open. It is separate from the list in the store, but `scan` sets both
  // together.
  let attached: string[] = [];
  const busy = new Set<string>();
  /** Where the devices of one model are plugged in. */
  const ports = new Map<string, string>();
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), selectedMicrophoneId: 'headset' });
  const tracks: ReturnType<typeof openTrack>[] = [];
  let processing: string | null = null;
  const getUserMedia = async ({ audio }: { audio: Asked }) => {
    // These are the names of the errors that a browser gives for an exact id that is not there and
    // for a device that cannot be read. An absent device fails as absent even if it is also marked
    // busy.
    if (!attached.includes(audio.deviceId.exact)) throw { name: 'OverconstrainedError' };
    if (busy.has(audio.deviceId.exact)) throw { name: 'NotReadableError' };
    const track = openTrack(audio);
    tracks.push(track);
    return { getAudioTracks: () => [track] };
  };
  const tools: InputTools = {
    store,
    channels: createChannelBook(store),
    inputs: createSoundInputs(),
    mediaDevices: { getUserMedia } as unknown as MediaDevices,
    storage: {
      // Other keys read as never saved.
      getItem: (key: string) => (key.includes('audio-processing') ? processing : null),
      setItem: () => {},
    } as unknown as Storage,
    notices: createNotices(store),
    addLog: () => {},
    ended: new AbortController().signal,
  };
  const guard = createRouteGuard(tools);
  const nothing = async () => {};
  /** Gives up at once, so only `keepTrying` opens an attached device again. */
  const recoverDroppedDevice: Recovery['recoverDroppedDevice'] = async (_kind, deviceId, { gone }) =>
    void (!attached.includes(deviceId) && gone?.());
  // `reportBusy` does not call the retry that it is given, so a busy microphone is left to
  // `keepTrying` as well.
  const recovery = { reportBusy: nothing, recoverDroppedDevice };
  const microphone = createMicrophone({ ...tools, guard, recovery, refreshDevices: nothing, hostLog: undefined });
  const deviceChannels = createDeviceChannels({ ...tools, guard, recovery, refreshDevices: nothing });
  const scan = async (...ids: string[]) => {
    attached = ids;
    // The label is the id up to the first space, so "line (2)" is labelled "line", like the same
    // device under a new id. The group is the same throughout and so tells no device from another.
    // Only a device with a port has a twin.
    const microphones = ids.map(
      (deviceId) =>
        ({
          deviceId,
          label: deviceId.replace(/ .*/, ''),
          kind: 'audioinput',
          groupId: 'card',
          port: ports.get(deviceId),
          hasTwin: ports.has(deviceId),
        }) as const,
    );
    // The list has to be in the store first, because both `followDevices` read it from there.
    patch(store, { microphones });
    microphone.followDevices();
    deviceChannels.followDevices();
    // Lets the promises that are under way settle. This is far shorter than the first wait of
    // `keepTrying`, 250 ms, so what needs a second attempt has to be awaited with `vi.waitFor`.
    await new Promise((settled) => setTimeout(settled));
  };
  // The devices must be attached before the microphone is started, or `getUserMedia` would reject.
  await scan('headset', 'line');
  await microphone.startMicrophone();
  return {
    ...deviceChannels.actions,
    tellStates: deviceChannels.tellStates,
    followProcessing: deviceChannels.followProcessing,
    store,
    microphone,
    busy,
    ports,
    scan,
    heardOn: (channel: string) => tools.inputs.get(channel)?.track?.getSettings().deviceId,
    hasSpeechProcessing: (channel: string) => tools.inputs.get(channel)?.track?.getSettings().echoCancellation,
    // Changes only what is stored. Nothing is told about it, so a test that wants the inputs
    // opened again calls `followProcessing` itself.
    saveMusicMode: (musicMode: boolean) => {
      processing = JSON.stringify({ musicMode });
    },
    // The device still counts as attached until the next `scan`, so without one it can be opened
    // again.
    unplug: (deviceId: string) => tools.inputs.endDevices([deviceId]),
    // In the order of opening. A track that was replaced but not stopped shows up here as an extra
    // id.
    open: () => tracks.filter(({ readyState }) => readyState === 'live').map((track) => track.getSettings().deviceId),
  };
};

test('an unplugged microphone is not replaced by another one, and comes back with its settings', async () => {
  const { store, microphone, unplug, scan, open } = await deskWithMicrophone();
  const isMuted = () => store.getState().channels.Mic?.muted;
  // Selects the other device, as a scan may do, so a Mic that went by the selection would open the
  // wrong one. It is unmuted to show that its own microphone comes back without being muted.
  patch(store, { selectedMicrophoneId: 'line', channels: { Mic: { gain: 75, muted: false } } });
  unplug('headset');
  await scan('line');
  expect([open(), isMuted()]).toEqual([[], false]);
  // The headset is away, so this start fails. The Mic must go on waiting for it all the same, and
  // open it with the next scan.
  await microphone.startMicrophone('headset');
  await scan('headset', 'line');
  await vi.waitFor(() => expect(open()).toEqual(['headset']));
  expect(isMuted()).toBe(false);
  // The next start does not open another one, either.
  await microphone.startMicrophone();
  expect(open()).toEqual(['headset']);
});

test.each([
  ['the chosen microphone', 'line'],
  ["the system's default, if nobody has chosen,", ''],
])('%s that is switched on late is taken as soon as the Mic is muted', async (_who, chosen) => {
  const { store, scan, open } = await deskWithMicrophone();
  const says = () => [
    soundAlertOf({ state: store.getState(), hearing: hearingOf(store.getState()), heard: {} }),
    store.getState().noticeModal?.text,
  ];
  patch(store, { channels: { Mic: { gain: 75, muted: false } } });
  await scan('headset');
  patch(store, { chosenMicrophone: { deviceId: chosen, label: chosen } });
  expect(says()).toEqual([chosen ? '“headset” is used, not “line”.' : undefined, undefined]);
  // "line" is listed first, which makes it the system's default for the case in which nobody has
  // chosen.
  await scan('line', 'headset');
  const sentence = '“headset” is used, not “line”. Mute the Mic to change.';
  expect([open(), ...says()]).toEqual([['headset'], sentence, sentence]);
  // Muting starts the change by itself, and the scan that follows may request it again before the
  // first request is done. The older request then stops its own track, so one "line" is left.
  patch(store, { channels: { Mic: { gain: 75, muted: true } } });
  await scan('line', 'headset');
  expect([open(), ...says()]).toEqual([['line'], undefined, undefined]);
});

test('an unplugged microphone is known by its name when it comes back under another id', async () => {
  const { unplug, scan, open } = await deskWithMicrophone();
  unplug('headset');
  await scan('line');
  // Only the label "headset" links this device to the lost one. The Mic takes over the new id
  // before it opens it, and passes over "line", although that is listed first.
  await scan('line', 'headset (2)');
  await vi.waitFor(() => expect(open()).toEqual(['headset (2)']));
});

test.each([
  ['the chosen microphone, muted', 'line', ['line'], true],
  ['none that nobody has chosen', '', [], false],
])('after a stand-in is unplugged, the Mic takes %s', async (_what, chosen, opened, muted) => {
  const { store, unplug, scan, open } = await deskWithMicrophone();
  patch(store, {
    chosenMicrophone: { deviceId: chosen, label: chosen },
    channels: { Mic: { gain: 75, muted: false } },
  });
  await scan('headset');
  unplug('headset');
  await scan();
  // Browser and sound server report the same device.
  await Promise.all([scan('line'), scan('line')]);
  expect([open(), store.getState().channels.Mic?.muted]).toEqual([opened, muted]);
  expect(store.getState().noticeModal?.title).toBe(chosen ? undefined : 'Microphone Disconnected');
});

test('in a browser the microphone opens once the operator has allowed it, and not before', async () => {
  const { microphone, open } = await deskWithMicrophone();
  microphone.stopMicrophone();
  // The query returns this same object, so setting its `state` below changes the answer.
  const permissions = { state: 'prompt', query: async () => permissions } as unknown as Permissions & { state: string };
  expect([await microphone.openAtLaunch(permissions), open()]).toEqual([false, []]);
  permissions.state = 'granted';
  expect([await microphone.openAtLaunch(permissions), open()]).toEqual([true, ['headset']]);
});

test('the open microphone is not added a second time while another one is chosen', async () => {
  const { store, addManualAudioInput, open } = await deskWithMicrophone();
  // Now the selection no longer shows that the headset is taken. Only the route guard, which knows
  // the open microphone, can refuse it.
  patch(store, { selectedMicrophoneId: 'line' });
  await addManualAudioInput('headset', 'Headset');
  expect(open()).toEqual(['headset']);
  expect(store.getState().noticeModal?.title).toBe('Already added');
});

test('a Mic whose device belongs to another channel says so, and takes the next free one, muted', async () => {
  const { store, microphone, addManualAudioInput, scan, open } = await deskWithMicrophone();
  const mic = () => store.getState().channels.Mic;
  await addManualAudioInput('line', 'Line');
  microphone.stopMicrophone();
  await microphone.startMicrophone('line');
  expect([open(), mic()?.error]).toEqual([['line'], expect.stringContaining('in use as another input')]);

  await microphone.startMicrophone('');
  // Unmuted, so that the muting at the end can only come from the Mic taking another device.
  store.update((state) => ({ ...state, channels: { ...state.channels, Mic: { gain: 75, muted: false } } }));
  // The one device that is attached belongs to the other channel, so the Mic goes on waiting.
  await scan('line');
  expect(open()).toEqual(['line']);
  await scan('line', 'headset');
  expect([open(), mic()?.muted]).toEqual([['line', 'headset'], true]);
});

test('a lost input does not come back as the microphone of the same sound card', async () => {
  const { store, addManualAudioInput, unplug, scan, open } = await deskWithMicrophone();
  await addManualAudioInput('line', 'Line');
  unplug('line');
  // The headset has the same group as the lost input. Looking for the device by its group would
  // put the microphone on the Line channel too.
  await scan('headset');
  expect(open()).toEqual(['headset']);
  expect(store.getState().channels.Line?.connected).toBe(false);
  await scan('headset', 'line');
  expect(open()).toEqual(['headset', 'line']);
});

test.each(['line', 'line (2)'])('an input that failed and was unplugged comes back, as "%s"', async (back) => {
  const { store, addManualAudioInput, busy, unplug, scan, open } = await deskWithMicrophone();
  await addManualAudioInput('line', 'Line');
  unplug('line');
  await scan('headset');
  busy.add('line');
  // A device that is listed again is tried at once, so the error is there when the scan returns.
  await scan('headset', 'line');
  const error = () => store.getState().channels.Line?.error;
  expect(error()).toContain('in use by another application');
  // "aux" is another device and must not be taken. This scan also ends the attempt for "line"; if
  // that were kept, a return under the same id would count as already being tried, and would be
  // skipped.
  await scan('headset', 'aux');
  expect([open(), error()]).toEqual([['headset'], expect.stringContaining('stopped')]);
  busy.clear();
  await scan('headset', 'aux', back);
  expect([open(), error()]).toEqual([['headset', back], undefined]);
});

test('an input drops out in the show, or during a visit to the webinar, and comes back to its channel', async () => {
  const { store, addManualAudioInput, tellStates, unplug, scan, open } = await deskWithMicrophone();
  const line = () => store.getState().channels.Line;
  // The channels of the production that is left are set aside and may be out of date when they
  // return, so `tellStates` writes the present connections into them.
  const changeTo = (system: StudioSystem) => {
    store.update((state) => withSystem(state, system));
    tellStates();
  };
  await addManualAudioInput('line', 'Line');
  changeTo('varbinar');
  // Line is not among the open channels now, only among those set aside. A scan must not forget
  // its device for that reason, or it could not come back later.
  await scan('headset', 'line', 'another');
  changeTo('studio');
  unplug('line');
  await scan('headset');
  await scan('headset', 'line');
  expect([open(), line()?.connected]).toEqual([['headset', 'line'], true]);

  // This time the input is lost while its channel is set aside, so the channel learns of it only
  // on the way back.
  changeTo('varbinar');
  unplug('line');
  await scan('headset');
  changeTo('studio');
  expect([line()?.connected, line()?.error]).toEqual([false, expect.stringContaining('stopped')]);
  await scan('headset', 'line');
  expect([open(), line()?.connected]).toEqual([['headset', 'line'], true]);
});

test('a change of the music mode opens an added input again, without a gap', async () => {
  const { store, addManualAudioInput, followProcessing, open } = await deskWithMicrophone();
  await addManualAudioInput('line', 'Line');
  followProcessing();
  // Read without waiting: the second "line" is already open while the first still plays. The first
  // is stopped only when the second takes its place.
  expect(open()).toEqual(['headset', 'line', 'line']);
  await vi.waitFor(() => expect(open()).toEqual(['headset', 'line']));
  expect(store.getState().channels.Line?.connected).toBe(true);
});

test('Music Mode that is switched while inputs are opening applies to them', async () => {
  const { microphone, addManualAudioInput, saveMusicMode, hasSpeechProcessing, open } = await deskWithMicrophone();
  const opening = [microphone.startMicrophone(), addManualAudioInput('line', 'Line')];
  // The devices have been requested with the old settings, but are not open yet. No event follows,
  // so whoever opens them has to read the settings again afterwards.
  saveMusicMode(true);
  await Promise.all(opening);
  expect([hasSpeechProcessing('Mic'), hasSpeechProcessing('Line')]).toEqual([false, false]);
  expect(open()).toEqual(['headset', 'line']);
});

// The ids and labels of equal devices do not tell them apart; the port does. The Mic belongs to
// 1-2 and the guest to 1-3. If "usb" returns at 1-3 and "usb (2)" at 1-2, the Mic gets "usb (2)"
// and the guest "usb". A channel whose port stays empty gets nothing, not even the spare one at
// 1-4.
test.each([
  ['their ids are exchanged', { usb: '1-3', 'usb (2)': '1-2' }, 'usb (2)', 'usb'],
  ["only the guest's is there, under the id of the Mic", { usb: '1-3' }, undefined, 'usb'],
  ['a spare one lies beside them', { usb: '1-2', 'usb (3)': '1-4' }, 'usb', undefined],
])('two equal microphones keep their channels when %s', async (_what, attached, onMic, onGuest) => {
  const { store, microphone, addManualAudioInput, ports, unplug, scan, heardOn } = await deskWithMicrophone();
  // The ports are set before the scan, which copies them into its entries.
  const plug = async (now: Record<string, string>) => {
    ports.clear();
    for (const [deviceId, port] of Object.entries(now)) ports.set(deviceId, port);
    await scan(...ports.keys());
  };
  await plug({ usb: '1-2', 'usb (2)': '1-3' });
  patch(store, { chosenMicrophone: { deviceId: 'usb', label: 'usb', port: '1-2' } });
  await microphone.startMicrophone('usb');
  await addManualAudioInput('usb (2)', 'Guest');
  expect([heardOn('Mic'), heardOn('Guest')]).toEqual(['usb', 'usb (2)']);
  for (const deviceId of ports.keys()) unplug(deviceId);
  // Both are seen to be gone before anything returns, so the ids from before prove nothing.
  await plug({});
  await plug(attached);
  await vi.waitFor(() => expect([heardOn('Mic'), heardOn('Guest')]).toEqual([onMic, onGuest]));
  // Longer than the first wait of 250 ms, so a late attempt that opened the wrong device would
  // show.
  await new Promise((tried) => setTimeout(tried, 300));
  expect([heardOn('Mic'), heardOn('Guest')]).toEqual([onMic, onGuest]);
});

test('the microphone of a show stays, whatever the system uses meanwhile, and also after the show', async () => {
  const { store, scan, open } = await deskWithMicrophone();
  // When the show begins, the open headset is stored as the chosen microphone. The choice remains
  // afterwards, so the second round, with the show over, has the same result.
  patch(store, { isVero: true });
  for (const isVero of [true, false]) {
    patch(store, { isVero, channels: { Mic: { gain: 75, muted: false } } });
    await scan('line', 'headset');
    const state = store.getState();
    expect(soundAlertOf({ state, hearing: hearingOf(state), heard: {} })).toBeUndefined();
    expect(state.noticeModal).toBeNull();
    // Muting is the moment at which the Mic would change to another wanted microphone.
    patch(store, { channels: { Mic: { gain: 75, muted: true } } });
    await scan('line', 'headset');
    expect(open()).toEqual(['headset']);
  }
});

test('a busy input is heard once it is free, without being plugged in again', async () => {
  const { addManualAudioInput, busy, unplug, open } = await deskWithMicrophone();
  await addManualAudioInput('line', 'Line');
  // Busy before it is unplugged, so that the first attempt already fails. There is no scan in this
  // test: only repeated attempts can bring the input back.
  busy.add('line');
  unplug('line');
  await new Promise((tried) => setTimeout(tried, 300));
  expect(open()).toEqual(['headset']);
  busy.clear();
  // The waits are 250, 500, 1000 and then 2000 ms, so the next attempt is at most about two
  // seconds away.
  await vi.waitFor(() => expect(open()).toEqual(['headset', 'line']), 10_000);
});
