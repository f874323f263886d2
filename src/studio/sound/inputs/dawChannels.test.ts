/*
 * Runs createDawChannels on a real store and input registry, with small fakes for the desktop host
 * and the audio graph. startStudio wires these together, optionally with saved channels, and
 * returns handles to change and inspect that world. A test replaces the running DAWs with run, or
 * holds back connections through answering, and then checks which addresses are heard and what the
 * channels say. The channels react asynchronously, so a test has to settle before it looks at the
 * result.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DawInstance } from '../../../../bridge/devices/dawAudio';
import { createStore, patch } from '../../../store';
import { createNotices } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import type { ChannelMap } from '../channels';
import { createSoundInputs, type Socket, type SoundInput } from '../graph/soundInputs';
import { createDawChannels } from './dawChannels';
import { describeDawChannel } from './dawMatching';
import type { InputTools } from './inputTools';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const daw = (id: string, trackName: string, more: Partial<DawInstance> = {}): DawInstance => ({
  id,
  trackName,
  hostProcessName: 'Little DAW',
  sampleRate: 48_000,
  state: 'playing',
  ...more,
});
const KEYS = daw('1', 'Keys');
const BASS = daw('2', 'Bass');

/** A Studio window, and the DAWs that run on the same computer. */
const startStudio = async (running: DawInstance[], saved: ChannelMap = {}) => {
  const store = createStore(createDefaultStudioState(null));
  patch(store, { channels: { ...store.getState().channels, ...saved } });
  const inputs = createSoundInputs();
  const ending = new AbortController();
  // Both the list that the host reports and the test for whether connect succeeds, so a DAW that
  // is missing here cannot be connected.
  let listed = running;
  let tell = (_instances: DawInstance[]) => {};
  /** The functions that end each DAW's sound, by address. */
  const sounding = new Map<string, () => void>();
  // Each connect waits for all of these. While the array is empty it answers at once; an
  // unresolved promise in it keeps every later connect pending.
  const answering: Promise<unknown>[] = [];
  const socket = {
    intake: {
      open: ({ address }: { address: string }, ended: () => void) => {
        sounding.set(address, ended);
        return { node: {}, unplug: () => sounding.delete(address) };
      },
    },
  } as unknown as Socket;
  const plugged = new Map<SoundInput, () => void>();
  // Stands in for the audio graph: it plugs in each new input once and unplugs those that were
  // dropped. Unplugging comes first, because an old and a new input may share an address, and a
  // late unplug would delete the entry of the new one.
  inputs.subscribe(() => {
    const wanted = new Set(inputs.all().values());
    for (const [input, unplug] of plugged) if (!wanted.has(input) && plugged.delete(input)) unplug();
    for (const input of wanted) if (!plugged.has(input)) plugged.set(input, input.plugInto(socket).unplug);
  });
  const notices = createNotices(store);
  const tools = { store, inputs, notices, channels: createChannelBook(store), addLog: () => {}, ended: ending.signal };
  const { actions, instances } = createDawChannels({
    ...(tools as unknown as InputTools),
    host: {
      listInstances: async () => ({ ok: true, instances: listed }),
      connect: async (id: string) => {
        await Promise.all(answering);
        return listed.some((instance) => instance.id === id)
          ? { ok: true, address: id }
          : { ok: false, message: 'It is gone.' };
      },
      onInstances: (listener) => {
        tell = listener;
        return () => {};
      },
    },
  });
  const settle = () => vi.advanceTimersByTimeAsync(3000);
  const run = async (...instances: DawInstance[]) => {
    listed = instances;
    // The sound ends and the new list arrives in the same synchronous stretch, so the queued
    // follow sees both together.
    for (const [address, end] of sounding) if (!instances.some(({ id }) => id === address)) end();
    tell(instances);
    await settle();
  };
  // The channels ask for the list by themselves only if a DAW channel exists. With none saved,
  // addDawAudioSource would refuse every DAW as not found without this.
  await actions.refreshDawInstances();
  await settle();
  return {
    actions,
    run,
    settle,
    answering,
    store,
    tools,
    channels: () => store.getState().channels,
    heard: () => [...sounding.keys()].sort(),
    label: (name: string) => describeDawChannel(name, store.getState().channels, instances.getState()).label,
  };
};

// With only Bass running, the process name matches but the track does not, so the channel asks
// instead of connecting.
test('a DAW that was closed comes back on its channel, with its fader; another one never takes its place', async () => {
  const studio = await startStudio([KEYS, BASS]);
  await studio.actions.addDawAudioSource(KEYS);
  await studio.settle();
  const name = 'Keys (Little DAW)';
  studio.tools.channels.update(name, { gain: 40 });
  expect([studio.heard(), studio.label(name)]).toEqual([['1'], 'Playing · 48 kHz']);

  await studio.run();
  expect(studio.label(name)).toBe('DAW closed - waiting for it');
  expect(studio.channels()[name]).toMatchObject({ connected: false, error: 'DAW closed - waiting for it' });
  await studio.run(BASS);
  expect([studio.heard(), studio.label(name)]).toEqual([[], 'Choose the DAW to connect']);
  // The new id 7 is unknown, but 'keys ' equals 'Keys' once both are trimmed and lowercased, and
  // no other instance has that name.
  await studio.run(BASS, daw('7', 'keys '));
  expect([studio.heard(), studio.channels()[name]]).toMatchObject([['7'], { gain: 40, connected: true }]);
  expect(studio.channels()[name]?.error).toBeUndefined();
});

// The first reload still finds ids 1 and 2, so each channel matches by id. With only id 3, another
// channel waits for the same names; with 3 and 4, two instances fit. Both cases must end in a
// question, not a guess.
test('two equal tracks keep their own channels when the page is loaded again', async () => {
  const tracks = [daw('1', 'Keys'), daw('2', 'Keys')];
  const before = await startStudio(tracks);
  for (const track of tracks) await before.actions.addDawAudioSource(track);
  await before.settle();
  const after = await startStudio(tracks, before.channels());
  expect(after.heard()).toEqual(['1', '2']);
  // After this, nobody can tell which one is which, least of all while the DAW is still loading.
  await after.run(daw('3', 'Keys'));
  expect(after.heard()).toEqual([]);
  await after.run(daw('3', 'Keys'), daw('4', 'Keys'));
  expect(after.heard()).toEqual([]);
  expect(after.label('Keys (Little DAW) 2')).toBe('Choose the DAW to connect');
});

test('the current DAW is heard until the chosen one answers, and the choice is kept after a restart', async () => {
  const studio = await startStudio([KEYS, BASS]);
  await studio.actions.addDawAudioSource(KEYS);
  await studio.settle();
  const [name = ''] = Object.keys(studio.channels()).filter((key) => key.startsWith('Keys'));
  let answer = () => {};
  // Pushed only after Keys is connected, so that just the connection to Bass is held back.
  studio.answering.push(
    new Promise<void>((resolve) => {
      answer = resolve;
    }),
  );
  const choosing = studio.actions.attachDawChannel(name, BASS);
  await studio.settle();
  expect(studio.heard()).toEqual(['1']);
  answer();
  expect(await choosing).toBe(true);
  expect(studio.heard()).toEqual(['2']);
  // Both ids are new, so only the stored names can decide. The channel is still called after Keys,
  // but its hint now says Bass, which leads to id 9.
  const restarted = await startStudio([daw('8', 'Keys'), daw('9', 'Bass')], studio.channels());
  expect(restarted.heard()).toEqual(['9']);

  // This id is not listed, so the connection fails. The failed attempt must leave Bass on the
  // channel.
  expect(await studio.actions.attachDawChannel(name, daw('gone', 'Drums'))).toBe(false);
  expect([studio.heard(), studio.store.getState().noticeModal]).toMatchObject([['2'], { title: 'Could not connect' }]);
});

// Without track names, both DAWs get the same channel name. Both answers arrive together at the
// end, and the first belongs to an attempt that is no longer the current one for that name.
test('the late answer for a removed channel does not affect the next channel of that name', async () => {
  const masters = [daw('1', ''), daw('2', '')] as const;
  const studio = await startStudio([...masters]);
  let answer = () => {};
  studio.answering.push(
    new Promise<void>((resolve) => {
      answer = resolve;
    }),
  );
  const name = 'DAW Audio (Little DAW)';
  for (const master of masters) {
    studio.tools.channels.remove(name);
    // Gives follow the time to drop the attempt of the removed channel. If it were still
    // registered, the next channel of that name would not start its own.
    await studio.settle();
    await studio.actions.addDawAudioSource(master);
    await studio.settle();
  }
  answer();
  await studio.settle();
  expect([studio.heard(), Object.keys(studio.channels())]).toEqual([['2'], ['Mic', 'Master', name]]);
});

test('a DAW can be added only once, and no track takes a name that another channel needs later', async () => {
  // An empty process name makes the label just the track name. The last DAW has no track name, so
  // it is named after its process, without '.exe'.
  const tracks = ['Computer Sound', 'Audio Interface', 'Mic', ''].map((name, index) =>
    daw(String(index), name, { hostProcessName: name ? '' : 'Tape.exe' }),
  );
  const studio = await startStudio(tracks);
  for (const track of tracks) expect(await studio.actions.addDawAudioSource(track)).toBe(true);
  // Mic is taken by an existing channel. The first two names get a number although no channel has
  // them yet.
  expect(Object.keys(studio.channels())).toEqual([
    ...['Mic', 'Master', 'Computer Sound 2', 'Audio Interface 2', 'Mic 2', 'DAW Audio (Tape)'],
  ]);
  // The hint of the first channel already holds id 0, so the DAW counts as taken even without
  // waiting for its connection.
  expect(await studio.actions.addDawAudioSource(tracks[0] as DawInstance)).toBe(false);
  expect(studio.store.getState().noticeModal).toMatchObject({ title: 'Already added' });
});
