/*
 * Plays the loss and return of the computer's sound against a real store, channel book and set of
 * inputs. There are two ways in: a capture function, which can be tried again without the
 * operator, and the browser's getDisplayMedia, used when capture is undefined, where the operator
 * has to share again. The tests end a sound through its callback or its track, move the fake
 * clock, and read the channel and the inputs. After a change of system they call tellState, which
 * brings the channel in line with it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import { createNotices, type StudioSystem } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { withSystem } from '../../systems';
import { createChannelBook } from '../channelBook';
import { createMixerChannelRecord } from '../channels';
import { createSoundInputs, type SoundInput } from '../graph/soundInputs';
import { createComputerSound } from './computerSound';
import type { InputTools } from './inputTools';

// New attempts wait on timers. The asynchronous advance of the fake clock also lets the promises
// between them settle.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The channel book and the notices share one store, so what the tests read is what the code under
 * test wrote. The signal never aborts, and fields in "more" replace the defaults.
 */
const createTools = (more: Partial<InputTools> = {}) => {
  const store = createStore(createDefaultStudioState(null));
  return {
    store,
    channels: createChannelBook(store),
    inputs: createSoundInputs(),
    notices: createNotices(store),
    addLog: () => {},
    ended: new AbortController().signal,
    ...more,
  } as unknown as InputTools;
};

test('computer sound that has stopped says so, keeps its mute, and is opened again until it is back or removed', async () => {
  const captures: { end: () => void }[] = [];
  let hasServer = true;
  const tools = createTools();
  const { actions } = createComputerSound({
    ...tools,
    capture: async (_source, end) => {
      // Throws before the push, so the list counts only the captures that opened.
      if (!hasServer) throw new Error('No sound server answers.');
      captures.push({ end });
      return { id: `capture ${captures.length}`, stop: () => {} } as SoundInput;
    },
  });
  const channel = () => tools.channels.get('Computer Sound');
  await actions.startSystemAudio();
  // Set while the sound is still there, to show that neither the loss nor the return resets it.
  tools.channels.update('Computer Sound', { muted: true });

  hasServer = false;
  captures.at(-1)?.end();
  // Time for several failed attempts. The channel must stay connected and carry the error
  // throughout, so that the operator sees it.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(channel()).toMatchObject({ muted: true, connected: true, error: expect.stringContaining('stopped') });
  hasServer = true;
  await vi.advanceTimersByTimeAsync(2000);
  // Two captures mean one start and one successful return. The error is gone and the mute is still
  // set.
  expect([captures.length, channel()?.muted, channel()?.error]).toEqual([2, true, undefined]);

  // The server answers now, so an attempt left running after the removal would open a third
  // capture within these ten seconds.
  captures.at(-1)?.end();
  actions.stopSystemAudio();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(captures.length).toBe(2);
});

test('sound that a browser has stopped sharing can be started again, as it was', async () => {
  const shared: EventTarget[] = [];
  const getDisplayMedia = async () => {
    // The id is taken before the push, so the first share is "share 0" and the second "share 1".
    const track = Object.assign(new EventTarget(), { id: `share ${shared.length}`, stop: () => {} });
    shared.push(track);
    return { getVideoTracks: () => [], getAudioTracks: () => [track] };
  };
  const tools = createTools({ mediaDevices: { getDisplayMedia } as unknown as MediaDevices });
  const channel = () => tools.channels.get('Computer Sound');
  // The page before this one died on air.
  tools.channels.put('Computer Sound', createMixerChannelRecord({ type: 'system-audio' }));
  const { startSystemAudio } = createComputerSound({ ...tools, capture: undefined }).actions;
  // A channel without an open sound gets its error as soon as the computer sound is created,
  // before anything is started.
  expect(channel()?.error).toContain('Add Computer sound again');
  await startSystemAudio();
  tools.channels.update('Computer Sound', { gain: 40 });

  shared[0]?.dispatchEvent(new Event('ended'));
  expect(channel()?.error).toContain('Add Computer sound again');
  await startSystemAudio();
  // The new share takes over the existing channel: the source id changes, while the gain of 40
  // stays.
  expect(channel()).toMatchObject({ sourceId: 'share 1', gain: 40, error: undefined });
});

test('in a browser, a webinar gets the sound that is shared with it, in place of that of the other production', async () => {
  const shared: { id: string; readyState: string }[] = [];
  const getDisplayMedia = async () => {
    // Refers to the track declared on the next line, which is there by the time anybody calls it.
    const stop = () => Object.assign(track, { readyState: 'ended' });
    const track = Object.assign(new EventTarget(), { id: `share ${shared.length}`, readyState: 'live', stop });
    shared.push(track);
    const picture = { getSettings: () => ({ displaySurface: 'browser' }), stop: () => {} };
    return { getVideoTracks: () => [picture], getAudioTracks: () => [track] };
  };
  const tools = createTools({ mediaDevices: { getDisplayMedia } as unknown as MediaDevices });
  const { actions, tellState } = createComputerSound({ ...tools, capture: undefined });
  await actions.startSystemAudio();
  tools.store.update((state) => withSystem(state, 'varbinar'));
  // The store has to hold the new system first, since tellState takes no argument that names it.
  tellState();
  await actions.startSystemAudio();
  expect(tools.channels.get('Computer Sound')).toMatchObject({ sourceId: 'share 1', error: undefined });
  // The first share must be stopped when the second takes its place, otherwise the browser would
  // go on capturing both.
  expect(shared.map(({ readyState }) => readyState)).toEqual(['ended', 'live']);
});

test('a webinar uses the computer sound that is already open, and a sound that stopped meanwhile says so afterwards', async () => {
  let end = () => {};
  const tools = createTools();
  const { actions, tellState } = createComputerSound({
    ...tools,
    capture: async (_source, onEnded) => {
      end = onEnded;
      return { id: 'all', stop: () => {} } as SoundInput;
    },
  });
  const channel = () => tools.channels.get('Computer Sound');
  const changeTo = (system: StudioSystem) => {
    tools.store.update((state) => withSystem(state, system));
    tellState();
  };
  await actions.startSystemAudio();
  changeTo('varbinar');
  // The sound itself is still open; only the webinar has no channel for it until the operator
  // starts it there.
  expect(channel()).toBeUndefined();
  await actions.startSystemAudio();
  expect(channel()).toMatchObject({ connected: true, error: undefined });

  // Ends while the webinar is showing. Studio's channel is out of sight at this moment, so the
  // error has to be there when it returns.
  end();
  changeTo('studio');
  expect(channel()?.error).toContain('stopped');
});

test("after a start in the webinar, Studio's own production has its computer sound again, and the webinar has none", async () => {
  const tools = createTools();
  tools.store.update((state) => withSystem(state, 'varbinar'));
  const { restoreSystemAudio, tellState } = createComputerSound({
    ...tools,
    capture: async () => ({ id: 'all', stop: () => {} }) as SoundInput,
  });
  const channel = () => tools.channels.get('Computer Sound');
  const changeTo = (system: StudioSystem) => {
    tools.store.update((state) => withSystem(state, system));
    tellState();
  };
  restoreSystemAudio(true);
  // Moving the clock by nothing is enough to let the capture's promise settle.
  await vi.advanceTimersByTimeAsync(0);
  expect(channel()).toBeUndefined();
  changeTo('studio');
  expect(channel()).toMatchObject({ sourceId: 'all', connected: true, error: undefined });

  // A removal must outlast a trip to the webinar and back, although the sound was restored before.
  tools.channels.remove('Computer Sound');
  changeTo('varbinar');
  changeTo('studio');
  expect(channel()).toBeUndefined();
});

test('if the sound server starts late, computer sound comes back by itself', async () => {
  let hasServer = false;
  const tools = createTools();
  const { restoreSystemAudio } = createComputerSound({
    ...tools,
    capture: async () => {
      if (!hasServer) throw new Error('No sound server answers.');
      return { id: 'all', stop: () => {} } as SoundInput;
    },
  });
  restoreSystemAudio(true);
  // Every attempt fails during these five seconds. Nobody calls start afterwards, so the input can
  // only come from an attempt the code makes by itself.
  await vi.advanceTimersByTimeAsync(5000);
  hasServer = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(tools.inputs.get('Computer Sound')).toBeDefined();
  expect(tools.channels.get('Computer Sound')).toMatchObject({ connected: true, error: undefined });
});

// The surviving channel decides, not the stored choice: the first row is chosen but gets no
// channel, and the last is not chosen but keeps its own.
test.each<[string, { system?: StudioSystem; isChosen: boolean; wasOnAir: boolean }]>([
  ['has no channel if the operator has removed it', { isChosen: true, wasOnAir: false }],
  ['keeps the channel that was on air', { isChosen: true, wasOnAir: true }],
  ['is heard again in a webinar that alone uses it', { system: 'varbinar', isChosen: false, wasOnAir: true }],
])('after a page crash, computer sound %s', async (_, { system = 'studio', isChosen, wasOnAir }) => {
  const tools = createTools();
  tools.store.update((state) => withSystem(state, system));
  const { restoreSystemAudio } = createComputerSound({
    ...tools,
    capture: async () => ({ id: 'all', stop: () => {} }) as SoundInput,
  });
  // Put there before the restore, as the channel that outlived the crash.
  if (wasOnAir) tools.channels.put('Computer Sound', createMixerChannelRecord({ type: 'system-audio' }));
  restoreSystemAudio(isChosen, true);
  await vi.advanceTimersByTimeAsync(0);
  // A missing channel reads as undefined, not false, hence the fallback.
  expect(tools.channels.get('Computer Sound')?.connected).toBe(wasOnAir || undefined);
  // The sound is open in all three rows, even in the one that has no channel.
  expect(tools.inputs.get('Computer Sound')).toBeDefined();
});
