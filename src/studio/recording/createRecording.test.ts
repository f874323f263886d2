/*
 * Runs the recorder logic behind local recordings, the replay buffer and clips against a simulated
 * browser and host, on a fake clock. `setUp` builds a fresh store, bridge and set of recorders for
 * a test. The test then presses buttons, patches the store, feeds chunks by hand and lets time
 * pass. What comes out is read from `seen` (host calls, clips, log, held resources), from the
 * store and from the topmost notice. Chunks are tiny MP4 boxes whose last four characters serve as
 * a name, so whole files can be compared as lists of short words. The tables near the end replay
 * sequences of steps and check which recorders run and how many files are begun.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Result } from '../../../bridge/declaration';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { RecordingEnds, RecordingStart, ReplayMedia } from '../../../bridge/media/recording';
import { createNotices, createStore, isAtWork, openNotices, patch, type StudioState, watch } from '../runtime';
import { defaultQuality } from '../scenes';
import { createDefaultStudioState } from '../studioState';
import { createRecording } from './createRecording';
import type { ProgramOutput } from './programStream';

// `void` keeps the hook from returning the `vi` object to Vitest, which would treat a returned
// function as a cleanup.
beforeEach(() => void vi.useFakeTimers());
// `setUp` replaces browser globals, so they are put back here together with the real clock, and
// the next test starts from an untouched environment.
afterEach(() => void vi.useRealTimers().unstubAllGlobals());

/**
 * Four characters that become a big-endian 32-bit number once encoded as UTF-8. The value must
 * stay below 128, because a larger one would be encoded as two bytes and shift everything behind
 * it.
 */
const number = (value: number) => String.fromCharCode(0, 0, 0, value);
/**
 * An MP4 box is its size, a four-letter type and the content, and the size counts its own eight
 * header bytes: `box('mdat', 'goal')` has size 12. The size is taken from the string length, so
 * the content must be ASCII, and a box may not exceed 127 bytes.
 */
const box = (type: string, content = '....') => number(8 + content.length) + type + content;
/** One track with a time scale of one second. */
const head = (name: string) =>
  box('moov', box('trak', box('mdia', box('mdhd', number(0).repeat(3) + number(1)))) + box('free', name));
/**
 * One movie fragment of track 1 that begins at `second`: the time scale in `head` is 1, so the
 * decode time is in whole seconds. The name is the content of the `mdat` box and should have four
 * letters, because the bridge below notes the last four characters of a chunk.
 */
const fragment = (second: number, name: string) =>
  box('moof', box('traf', box('tfhd', number(0) + number(1)) + box('tfdt', number(0) + number(second)))) +
  box('mdat', name);
const text = (bytes: Uint8Array) => new TextDecoder().decode(bytes);
/**
 * The async variant also lets promise callbacks run between timers, which the chains of reads and
 * bridge calls need. The default of 100 ms is longer than the 60 ms that a simulated recorder
 * takes to deliver its last chunk.
 */
const pass = (ms = 100) => vi.advanceTimersByTimeAsync(ms);

/**
 * Builds one Studio with its surroundings. `types` decides which recording formats the browser
 * accepts, `starts` holds the host's answers to successive starts, and `pictureMs` and `soundMs`
 * delay the first frame of each track.
 */
const setUp = ({ types = /opus/, starts = [] as RecordingStart[], pictureMs = 0, soundMs = 0 } = {}) => {
  const recorders: Recorder[] = [];
  /** Like the browser's recorder: the last chunk comes some time after `stop`, and reading a chunk also takes time. */
  class Recorder extends EventTarget {
    static isTypeSupported = (type: string) => types.test(type);
    state = 'inactive';
    options: MediaRecorderOptions;
    constructor(_stream: unknown, options: MediaRecorderOptions) {
      super();
      this.options = options;
    }
    /**
     * The event fires at once, but the content can be read only after `readMs`. Two chunks given
     * in a row can therefore become readable in reverse order, which is how the order of writing
     * is put to the test.
     */
    give(content: string, readMs = 0) {
      const { buffer } = new TextEncoder().encode(content);
      const data = { size: content.length, arrayBuffer: () => new Promise((read) => setTimeout(read, readMs, buffer)) };
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data }));
    }
    start() {
      this.state = 'recording';
      // Recorders are numbered in the order in which they start, not in which they are
      // constructed. The indexes in the tests and in `running` rely on this.
      recorders.push(this);
    }
    /**
     * The state changes at once, the last chunk and the `stop` event follow after 50 ms, and the
     * content of that chunk is readable 10 ms later still. Code that closes a file on the `stop`
     * event without waiting for pending reads would lose `last`.
     */
    stop() {
      this.state = 'inactive';
      setTimeout(() => {
        this.give(box('mdat', 'last'), 10);
        this.dispatchEvent(new Event('stop'));
      }, 50);
    }
  }

  // Yields a single frame `comesAfterMs` after construction, enough to tell that a track flows.
  // Cancelling clears the timer, since adding a frame to a cancelled stream would throw.
  class Processor {
    readable: ReadableStream;
    constructor({ track }: { track: { comesAfterMs: number } }) {
      let timer: ReturnType<typeof setTimeout>;
      this.readable = new ReadableStream({
        start: (frames) => {
          timer = setTimeout(() => frames.enqueue({ close: () => {} }), track.comesAfterMs);
        },
        cancel: () => clearTimeout(timer),
      });
    }
  }
  // `Recorder` ignores the stream it is given, so a plain `Array` is enough for `MediaStream`.
  vi.stubGlobal('MediaStreamTrackProcessor', Processor).stubGlobal('MediaStream', Array);

  // The bridge looks up `disk`, `end` and `freeBytes` at the moment of a call, so a test can
  // replace them halfway and change how the host behaves from then on.
  const seen = {
    host: [] as string[],
    clips: [] as string[][],
    library: [] as string[],
    log: [] as string[],
    held: 0,
    /** For unfinished recordings. */
    looks: 0,
    freeBytes: 1e12,
    disk: (): Result => ({ ok: true }),
    end: (): RecordingEnds | Promise<RecordingEnds> => ({ ok: true, filePath: 'show-1.mp4', bytes: 1 }),
  };
  // Counts the renderers and sound taps that are in use. `stop` and `dispose` share one release
  // without a guard, so releasing the same source twice would take `held` below zero; a leak
  // leaves it above.
  const hold = (comesAfterMs: number) => () => {
    seen.held += 1;
    const release = () => {
      seen.held -= 1;
    };
    return { track: { comesAfterMs }, onTrackReplaced: () => {}, stop: release, dispose: release };
  };
  const note = <Answer>(what: string, answer?: Answer) => {
    seen.host.push(what);
    return answer;
  };
  const bridge = {
    recording: {
      // Answers from `starts` are used up one by one. Once the list is empty, a start succeeds.
      start: async () => note('start', starts.shift() ?? { ok: true, filePath: 'show.mp4' }),
      append: async (chunk: Uint8Array) => {
        // The chunk is noted before the disk answers, so a refused or lost chunk still appears in
        // `seen.host`.
        note(text(chunk).slice(-4));
        return seen.disk();
      },
      stop: async () => {
        note('stop');
        return seen.end();
      },
      finishInterrupted: async () => {
        seen.looks += 1;
        return [];
      },
      onStopRequest: () => () => {},
      getStorage: async () => ({ ok: true, folder: '/media/Shows', totalBytes: 1e12, freeBytes: seen.freeBytes }),
    },
    media: { rememberFile: async ({ filePath }: { filePath: string }) => seen.library.push(filePath) },
    clips: {
      // Flattens a clip into words: for each part, the earlier ones first, the name of its init
      // piece, the names of its fragments, and a `cut` entry if the part ends early. A part cut at
      // 1.5 seconds gives, for example, `own1`, `talk`, `last`, `cut 1.5`.
      save: async ({ earlier = [], ...newest }: ReplayMedia) => {
        seen.clips.push(
          [...earlier, newest].flatMap(({ init, fragments, cutAtSeconds }) => [
            ...[init, ...fragments].map((piece) => text(piece).slice(-4)),
            ...(cutAtSeconds === undefined ? [] : [`cut ${cutAtSeconds.toFixed(1)}`]),
          ]),
        );
        return { ok: true, filePath: 'clip.mp4', bytes: 1 };
      },
    },
  } as unknown as VarNeloBridge;
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const recording = createRecording({
    store,
    bridge,
    capabilities: { localRecording: true, replayClipExport: true, snapshotExport: false },
    page: { MediaRecorder: Recorder, localStorage: new Map() } as unknown as typeof window,
    output: { createProgramRenderer: hold(pictureMs), tapMaster: hold(soundMs) } as unknown as ProgramOutput,
    notices: createNotices(store),
    addLog: (line) => seen.log.push(line),
  });
  // Goes through the starting state first, as a press of GO VERO does. The second patch changes
  // both flags together, so watchers see no moment in which the show is neither starting nor on
  // air.
  const goVero = () => {
    patch(store, { isStartingVero: true });
    patch(store, { isStartingVero: false, isVero: true });
  };
  return {
    ...recording,
    ...recording.actions,
    store,
    goVero,
    recorders,
    // Gives the indexes of the recorders that run at this moment, not their number.
    running: () => recorders.flatMap(({ state }, index) => (state === 'recording' ? [index] : [])),
    seen,
    notice: () => store.getState().noticeModal,
  };
};

test('every chunk reaches the host in order before the stop, even if the next recording starts at once', async () => {
  const { toggleLocalRecording, recorders, seen, notice } = setUp();
  toggleLocalRecording();
  // The first start is still waiting for the host, so this second press neither stops it nor
  // starts another; it just leaves a line in the log.
  await toggleLocalRecording();
  expect(seen.log).toEqual(['[record] a recording is already in progress.']);
  await pass();
  expect(recorders[0]?.options).toMatchObject({ videoBitsPerSecond: 5_000_000, audioBitsPerSecond: 128_000 });
  // `slow` becomes readable 200 ms after `fast` could be, yet has to be written first. Both
  // presses below come while it is still being read, so the second `start` has to wait behind the
  // `stop` of the first file.
  recorders[0]?.give('slow', 200);
  recorders[0]?.give('fast');
  toggleLocalRecording();
  toggleLocalRecording();
  await pass(1000);
  expect(seen.host).toEqual(['start', 'slow', 'fast', 'last', 'stop', 'start']);
  expect(notice()).toMatchObject({ title: 'Recording saved', action: { filePath: 'show-1.mp4' } });
});

// The other track flows at once in both cases. A start that waited for just one of the two would
// already have a recorder after 700 ms.
test.each([{ pictureMs: 700 }, { soundMs: 700 }])(
  'no recorder starts before picture and sound flow: %j',
  async (late) => {
    const { setRecordLocally, goVero, recorders } = setUp(late);
    setRecordLocally(true);
    goVero();
    await pass(700);
    expect(recorders).toHaveLength(0);
    await pass();
    expect(recorders).not.toHaveLength(0);
  },
);

test('if a recorder fails, the recording goes on in a new file; after the next failure, Studio saves what it has', async () => {
  const { toggleLocalRecording, recorders, seen, store, notice } = setUp();
  toggleLocalRecording();
  await pass();
  // At rest, Studio may be signed out or restarted.
  const rested = vi.fn();
  // Between the two files there is a short time without a running recorder. If Studio counted as
  // resting then, it could be restarted in the middle of a recording.
  const stopWatching = watch(store, isAtWork, rested);
  // The test stops the recorder itself, without a press of the button, which to Studio looks like
  // a recorder that fails.
  recorders[0]?.stop();
  await pass(1000);
  expect([seen.host, store.getState().isRecordingLocal]).toEqual([['start', 'last', 'stop', 'start'], true]);
  expect(rested).not.toHaveBeenCalled();
  stopWatching();
  expect(notice()).toMatchObject({
    title: 'Recording goes on in a new file',
    text: 'Some seconds may be missing between the two.\n\nSaved to:\nshow-1.mp4',
  });
  // This second failure comes about a second after the first. It ends the recording instead of
  // opening a third file, so a broken encoder cannot produce an endless row of files.
  recorders[1]?.stop();
  await pass();
  expect(seen).toMatchObject({ host: ['start', 'last', 'stop', 'start', 'last', 'stop'], held: 0 });
  expect(store.getState()).toMatchObject({ isRecordingLocal: false, recordingStartedAt: null });
  expect(notice()?.text).toBe('The local recorder stopped unexpectedly.\n\nSaved to:\nshow-1.mp4');
});

/**
 * The two ways in which a write can go wrong: `refuse` is a clear answer from the host, whereas
 * `lose` throws and leaves open whether the chunk was written.
 */
const refuse = () => ({ ok: false, message: 'Gone.' }) as const;
const lose = () => {
  throw new Error('The connection was lost.');
};
const NO_ROOM: RecordingStart = { ok: false, message: 'No room. Choose another folder.' };

// After a clear refusal the recorder's last chunk still goes to the host before `stop`. After a
// lost answer it is held back, because the file may or may not contain the chunk before it. In
// both cases a new file is started.
test.each([
  { name: 'is refused', disk: refuse, host: ['start', 'one!', 'two!', 'last', 'stop', 'start'] },
  { name: 'gets lost', disk: lose, host: ['start', 'one!', 'two!', 'stop', 'start'] },
])('a chunk that $name is reported at once, and nothing follows a gap', async ({ disk, host }) => {
  const { toggleLocalRecording, recorders, seen, store, notice } = setUp();
  toggleLocalRecording();
  await pass();
  recorders[0]?.give('one!');
  await pass(10);
  expect(store.getState().recordingBytes).toBe(4);
  seen.disk = disk;
  recorders[0]?.give('two!');
  // Ten milliseconds are less than the 50 that the recorder needs to stop, so the notice has to
  // come from the failed write itself and cannot wait until the old file is closed. That is why it
  // names no saved file yet.
  await pass(10);
  expect(notice()?.text).toBe('Some seconds may be missing between the two.');
  await pass();
  expect(seen.host).toEqual(host);
});

const GOES_ON = 'Recording goes on in a new file';
const STOPPED = 'Recording stopped';

// The disk refuses the first chunk in each case, and `starts` or `happens` decides what becomes of
// the next file. `titles` lists the open notices in order, and `text` must match the topmost one.
test.each<{
  next: string;
  starts?: RecordingStart[];
  happens?: (studio: Studio) => void;
  titles: string[];
  text: RegExp;
}>([
  { next: 'a folder takes the rest', titles: [GOES_ON], text: /^Some seconds may be missing/ },
  {
    next: 'no folder takes the rest',
    starts: [{ ok: true, filePath: 'show.mp4', startedAt: 0 }, NO_ROOM],
    titles: [STOPPED],
    text: /^Gone\./,
  },
  {
    next: 'the next chunk is refused, too',
    happens: ({ recorders }) => recorders[1]?.give('more'),
    titles: [GOES_ON, STOPPED],
    text: /^Gone\./,
  },
  {
    next: 'the computer falls asleep',
    happens: ({ endAfterSleep }) => endAfterSleep(),
    titles: [GOES_ON, STOPPED],
    text: /^The computer was asleep\./,
  },
])('a chunk is refused, and $next: $titles', async ({ starts, happens, titles, text }) => {
  const studio = setUp({ starts });
  const { toggleLocalRecording, recorders, seen, store } = studio;
  toggleLocalRecording();
  await pass();
  // The disk keeps refusing from here on, which is why one more chunk for the second recorder is
  // enough to end the recording.
  seen.disk = refuse;
  recorders[0]?.give('one!');
  await pass(200);
  happens?.(studio);
  await pass(1000);
  expect(openNotices(store.getState()).map(({ title }) => title)).toEqual(titles);
  expect(studio.notice()?.text).toMatch(text);
  expect(studio.notice()?.text).toContain('Saved to:\nshow-1.mp4');
  expect(store.getState().isRecordingLocal).toBe(!titles.includes(STOPPED));
});

test('a file that failed is saved only after the operator has stopped the next one: nothing has stopped by itself', async () => {
  const { toggleLocalRecording, recorders, seen, store } = setUp();
  const { end, disk } = seen;
  // The first file takes five seconds to close, so the operator's stop of the second file
  // overtakes it. Its late result must not be taken for a recording that ended by itself.
  seen.end = () => new Promise((resolve) => setTimeout(() => resolve(end()), 5000));
  toggleLocalRecording();
  await pass();
  seen.disk = refuse;
  recorders[0]?.give('one!');
  await pass(200);
  // Puts the quick answers back for the second file. The call for the first one is already waiting
  // on its own timer and stays slow.
  Object.assign(seen, { end, disk });
  toggleLocalRecording();
  await pass(10_000);
  expect(openNotices(store.getState()).map(({ title }) => title)).not.toContain(STOPPED);
});

test('a recording that is just starting does not outlive a sleep, and the next press starts another', async () => {
  const { toggleLocalRecording, endAfterSleep, store, seen, notice } = setUp({ pictureMs: 700 });
  toggleLocalRecording();
  // After 300 of 700 ms the host has opened the file, but no recorder exists yet. The file must be
  // closed all the same, hence `start` and `stop` with no chunk between them.
  await pass(300);
  endAfterSleep();
  await pass(1000);
  expect(notice()).toMatchObject({ title: 'Recording stopped', text: 'The computer was asleep.' });
  expect([seen.host, seen.held, store.getState().isRecordingLocal]).toEqual([['start', 'stop'], 0, false]);
  toggleLocalRecording();
  await pass(1000);
  expect(store.getState().recordingStartedAt).not.toBeNull();
});

test('Studio asks again for a lost answer', async () => {
  const { toggleLocalRecording, seen, notice } = setUp();
  const { end } = seen;
  // Puts the normal answer back before it throws, so just the first request fails. The two `stop`
  // entries below show that Studio asked a second time.
  seen.end = () => {
    seen.end = end;
    throw new Error('The connection was lost.');
  };
  toggleLocalRecording();
  await pass();
  toggleLocalRecording();
  await pass();
  expect([notice()?.title, seen.host.slice(-2)]).toEqual(['Recording saved', ['stop', 'stop']]);
});

test('a recording counts as being saved until it is finished, and the notice names all its files', async () => {
  const { toggleLocalRecording, seen, store, notice } = setUp();
  toggleLocalRecording();
  await pass();
  const end = await seen.end();
  // The object is handed to `resolve` by `setTimeout` after a minute. Until then the recording has
  // stopped but counts in `recordingsToSave`, and no notice claims that it is saved.
  seen.end = () =>
    new Promise((resolve) => setTimeout(resolve, 60_000, { ...end, earlier: [{ ...end, filePath: 'a.mp4' }] }));
  toggleLocalRecording();
  await pass(5000);
  expect([notice(), store.getState().recordingsToSave]).toEqual([null, 1]);
  await pass(60_000);
  expect(notice()?.text).toBe(
    'This disk does not accept larger files, so the recording is in 2 files.\n\nSaved to:\na.mp4\n\nSaved to:\nshow-1.mp4',
  );
  expect(store.getState().recordingsToSave).toBe(0);
});

test('"Show file" leads to the newest recording, even if an older one is finished after it', async () => {
  const starts = ['old', 'new'].map((name) => ({ ok: true, filePath: name, startedAt: 0 }) as const);
  const { toggleLocalRecording, seen, store } = setUp({ starts });
  const record = async (filePath: string, savedAfterMs: number) => {
    toggleLocalRecording();
    await pass();
    // Set before the press that stops the recording, because the delay belongs to the closing of
    // this file. `old.mp4` needs a minute and so finishes after `new.mp4`, yet must not replace it
    // in `savedRecording`.
    seen.end = () => new Promise((done) => setTimeout(done, savedAfterMs, { ok: true, filePath, bytes: 1 }));
    toggleLocalRecording();
    await pass();
  };
  await record('old.mp4', 60_000);
  await record('new.mp4', 0);
  await pass(60_000);
  expect(store.getState()).toMatchObject({ savedRecording: 'new.mp4', recordingsToSave: 0 });
});

test('little room is told once in a recording, until there is room again, and a folder that cannot be used', async () => {
  const refused = { folder: '/media/Shows', reason: 'The disk is read-only.' };
  const elsewhere = { ok: true, filePath: '/home/ines/Videos/VarNelo Studio/a.mp4', startedAt: 0, refused } as const;
  const { toggleLocalRecording, seen, notice, store } = setUp({ starts: [elsewhere] });
  toggleLocalRecording();
  await pass();
  expect(notice()?.text).toBe('The disk is read-only. This recording is in Videos/VarNelo Studio, not in Shows.');
  seen.freeBytes = 2e9;
  // Twenty minutes before midnight on the last day of the year, so the time in the notice has to
  // run over into the next day: 00:06, not 24:06.
  vi.setSystemTime(new Date(2026, 11, 31, 23, 40));
  await pass(60_000);
  // The notice may stand for as long.
  expect(notice()?.text).toMatch(/^Shows has room until about 00:06\./);
  patch(store, { noticeModal: null });
  // Ten more minutes with just as little room: a notice that the operator has closed must not come
  // back during the same recording.
  await pass(600_000);
  expect(notice()).toBeNull();

  const titles = () => openNotices(store.getState()).map(({ title }) => title);
  // Stops this recording and starts another, which warns anew. The list of open notices is
  // searched, because the notice about the saved file may stand before the warning.
  toggleLocalRecording();
  await pass();
  toggleLocalRecording();
  await pass();
  expect(titles()).toContain('The disk will soon be full');
  // Enough room withdraws the warning and also arms it again, so the next shortage is told within
  // the same recording. Stopping the recording removes it, too.
  seen.freeBytes = 2e11;
  await pass(60_000);
  expect(titles()).not.toContain('The disk will soon be full');
  seen.freeBytes = 2e9;
  await pass(60_000);
  expect(titles()).toContain('The disk will soon be full');
  toggleLocalRecording();
  await pass();
  expect(titles()).not.toContain('The disk will soon be full');
});

test('after the broadcast, a notice says that the recording goes on, until it ends or the next broadcast starts', async () => {
  const { toggleLocalRecording, setRecordLocally, goVero, store, notice } = setUp();
  const told = async () => {
    await pass(1000);
    return notice()?.title;
  };
  toggleLocalRecording();
  goVero();
  patch(store, { isVero: false });
  expect(await told()).toBe('The recording goes on');
  goVero();
  expect(await told()).toBeUndefined();
  patch(store, { isVero: false });
  // From here the next broadcast is to have a file of its own. `goVero` therefore ends the running
  // recording, which is reported as "Last show saved", and the notice that it goes on disappears.
  setRecordLocally(true);
  expect(await told()).toBe('The recording goes on');
  goVero();
  expect(await told()).toBe('Last show saved');
  expect(openNotices(store.getState())).toHaveLength(1);
  patch(store, { isVero: false });
  toggleLocalRecording();
  expect(await told()).toBe('Recording saved');
});

// A recording was asked for with the show, so a technical failure must not cost it. It is left out
// where the operator cancelled, the computer slept or the show runs in another Studio.
test.each([
  { what: 'the service does not answer', veroEndReason: '', records: true },
  { what: 'a restart fails, too', veroEndReason: 'INGEST_CONNECTION_LOST', records: true },
  { what: 'the operator cancels', veroEndReason: 'USER_STOPPED', records: false },
  { what: 'the computer falls asleep', veroEndReason: 'COMPUTER_SLEPT', records: false },
  { what: 'another Studio has the show', veroEndReason: 'VERO_OPEN_ON_ANOTHER_DEVICE', records: false },
])('GO VERO does not lead on air because $what: it is recorded all the same: $records', async (given) => {
  const { setRecordLocally, store, seen, notice } = setUp();
  setRecordLocally(true);
  patch(store, { isStartingVero: true });
  await pass(20_000);
  expect(seen.host).toEqual([]);
  // The end of the attempt and its reason arrive in two patches. A decision taken on the first one
  // would not know the reason yet and would also record after a cancel.
  patch(store, { isStartingVero: false });
  patch(store, { veroEndReason: given.veroEndReason });
  await pass();
  expect(seen.host).toEqual(given.records ? ['start'] : []);
  expect(notice()?.title).toBe(given.records ? 'The recording has begun' : undefined);
});

test('"Stop recording" also stops a recording that is going on in a new file', async () => {
  const { toggleLocalRecording, stopLocalRecording, recorders, store, seen } = setUp({ pictureMs: 700 });
  toggleLocalRecording();
  await pass(1000);
  // The next file needs 700 ms to get its first picture. The stop after 300 ms therefore meets a
  // start that is still under way, and must end it and release what it holds.
  recorders[0]?.stop();
  await pass(300);
  await stopLocalRecording();
  await pass(2000);
  expect([store.getState().isRecordingLocal, seen.host.at(-1), seen.held]).toEqual([false, 'stop', 0]);
});

// The recording was running before the attempt. The notice waits until the attempt is over, and
// here it makes no difference whether the operator cancelled it.
test.each(['', 'USER_STOPPED'])(
  'GO VERO is pressed again and does not lead on air (%j): a notice says that the recording still runs',
  async (veroEndReason) => {
    const { toggleLocalRecording, store, notice } = setUp();
    toggleLocalRecording();
    await pass();
    patch(store, { isStartingVero: true });
    await pass();
    expect(notice()).toBeNull();
    patch(store, { isStartingVero: false, veroEndReason });
    await pass();
    expect(notice()).toMatchObject({ title: 'The recording goes on', acceptText: 'Stop recording' });
  },
);

test('a broadcast is lost for good: once its notice is closed, another says that the recording goes on', async () => {
  const { toggleLocalRecording, goVero, store, notice } = setUp();
  toggleLocalRecording();
  goVero();
  await pass();
  const lose = async () => {
    patch(store, { isVero: false, veroFailure: { message: 'The connection was lost.' } });
    await pass();
  };
  // While `veroFailure` is set, the operator still has to decide about the lost show, so the
  // notice about the recording holds back.
  await lose();
  expect(notice()).toBeNull();
  // "Restart Broadcast".
  patch(store, { veroFailure: null });
  // For a moment between these two patches there is neither a failure nor an attempt. The notice
  // must not remain from that gap while the broadcast restarts.
  patch(store, { isStartingVero: true });
  await pass();
  expect(notice()).toBeNull();
  patch(store, { isStartingVero: false });
  await lose();
  patch(store, { veroFailure: null });
  await pass();
  expect(notice()).toMatchObject({ title: 'The recording goes on', acceptText: 'Stop recording' });
});

/**
 * The id stays the same, so `open` followed by `ended` is one and the same webinar changing its
 * state.
 */
const webinar = (store: Studio['store'], state: string) =>
  patch(store, { system: 'varbinar', remoteProduction: { id: 'p', webinar: { state } } } as Partial<StudioState>);

test('after the end of a webinar, too, a notice says that the recording goes on', async () => {
  const { toggleLocalRecording, store, notice } = setUp();
  webinar(store, 'open');
  toggleLocalRecording();
  await pass();
  webinar(store, 'ended');
  // No time passes between the patch and this check, so the notice has to be set in direct
  // response to the change of state.
  expect(notice()).toMatchObject({ title: 'The recording goes on', acceptText: 'Stop recording' });
});

test('unfinished recordings are looked for at the start, and once a minute while nothing is on air or recorded', async () => {
  const { toggleLocalRecording, store, goVero, seen } = setUp();
  const looks = async () => {
    seen.looks = 0;
    await pass(180_000);
    return seen.looks;
  };
  expect(await looks()).toBe(0);
  patch(store, { startupPhase: 'ready' });
  // Three minutes give four looks: one as soon as Studio is ready, and one after each of the three
  // minutes.
  expect(await looks()).toBe(4);
  toggleLocalRecording();
  expect(await looks()).toBe(0);
  // The show is on air before the recording is stopped, so Studio is at no moment idle and the
  // count stays at 0. Once the show ends, the series begins again with a first look.
  goVero();
  toggleLocalRecording();
  expect(await looks()).toBe(0);
  patch(store, { isVero: false });
  expect(await looks()).toBe(4);
});

test('recordings have the bitrate that Settings show', async () => {
  const { toggleLocalRecording, store, recorders } = setUp();
  // The stored 8000 is not passed on as it is: at 1280x720 the recorder gets 4,000,000 bits per
  // second. Taking the bitrate straight from `quality` would break this.
  patch(store, { quality: { ...defaultQuality, resolution: '1280x720', videoBitrate: 8000 } });
  toggleLocalRecording();
  await pass();
  expect(recorders[0]?.options.videoBitsPerSecond).toBe(4_000_000);
});

test('the canvas orientation is locked before the first picture', async () => {
  const { toggleLocalRecording, store } = setUp({ pictureMs: 700 });
  toggleLocalRecording();
  // Checked without letting time pass. `isRecordingLocal` must be set within the press itself,
  // whereas `recordingStartedAt` stays null until recording has really begun.
  expect(store.getState()).toMatchObject({ isRecordingLocal: true, recordingStartedAt: null });
});

// The three starts fail at different stages: no usable format, a track that does not flow in time,
// and a refusal by the host. What was already taken in use has to be given back in each of them.
test.each<[Parameters<typeof setUp>[0], string]>([
  [{ types: /webm/ }, 'This computer cannot record MP4 files.'],
  [{ soundMs: 60_000 }, 'The sound of Vero did not start.'],
  [{ starts: [{ ok: false, message: 'No room.' }] }, 'No room.'],
])('a failed start releases everything and gives the reason: %j', async (given, expected) => {
  const { setRecordLocally, goVero, store, seen, notice } = setUp(given);
  setRecordLocally(true);
  goVero();
  // Ends the show at once, so that no replay buffer is left to add to `seen.held` and the count
  // shows what the failed start keeps.
  patch(store, { isVero: false });
  await pass(10_000);
  expect(notice()).toMatchObject({ title: 'Recording could not start', text: expected });
  expect([seen.held, store.getState().isRecordingLocal]).toEqual([0, false]);
});

test('"Record with Go Vero", pressed on air, starts a recording at once, and closing Studio ends it', async () => {
  const { setRecordLocally, goVero, dispose, seen } = setUp();
  goVero();
  await pass();
  setRecordLocally(true);
  await pass();
  dispose();
  await pass(3000);
  expect(seen).toMatchObject({ host: ['start', 'last', 'stop'], held: 0 });
});

// `was` tells whether the page before was recording, and it overrides the operator's choice, which
// is set to the opposite here. With `was` false the choice is to record, yet the recovered show
// starts no recording.
test.each([true, false])(
  'a page that takes over records as before (%s) once the program is complete, whatever is chosen',
  async (was) => {
    const { setRecordLocally, goOn, store, goVero, seen } = setUp();
    setRecordLocally(!was);
    patch(store, { recoveryBanner: { phase: 'recovering', message: '' } });
    let isWhole = () => {};
    // Keeps the promise open until the test calls `isWhole`. A recording that began earlier would
    // show a program that is still being put together.
    goOn(was, new Promise<void>((resolve) => (isWhole = resolve)));
    await pass();
    expect(seen.host).toEqual([]);
    isWhole();
    await pass();
    expect(seen.host).toEqual(was ? ['start'] : []);
    goVero();
    await pass();
    expect(seen.host).toEqual(was ? ['start'] : []);
  },
);

test('a clip ends at the press of the button, or at the very end of the broadcast', async () => {
  const { startReplayBuffer, saveReplayClip, goVero, store, recorders, seen } = setUp();
  goVero();
  await pass();
  // The first recorder belongs to the replay buffer, which starts with the show. `ftyp` and `moov`
  // arrive in separate chunks here, and together they form the init piece of the clip, named
  // `head` after its end.
  for (const chunk of [box('ftyp'), box('moov', 'head'), box('mdat', 'past')]) recorders[0]?.give(chunk);
  await pass(500);
  saveReplayClip();
  await pass(500);
  // Arrives half a second after the press, but can hold pictures from before it. The clip must
  // wait for this chunk, or it would end too early.
  recorders[0]?.give(box('mdat', 'goal'));
  await pass();
  // Going off air stops the recorder, whose last chunk comes 50 ms later. The clip asked for right
  // away still has to contain `last`, and the buffer stays available although nothing is held any
  // more.
  patch(store, { isVero: false });
  saveReplayClip();
  await pass();
  expect(seen.clips.map(String)).toEqual(['head,past,goal', 'head,past,goal,last']);
  expect(seen.library).toEqual(['clip.mp4', 'clip.mp4']);
  expect([store.getState().replayAvailable, seen.held]).toEqual([true, 0]);

  // Without a broadcast, a recording can have clips, too.
  startReplayBuffer();
  await pass();
  recorders[1]?.give(box('moov', 'talk') + box('mdat', 'idea'));
  await pass();
  saveReplayClip();
  await pass(2000);
  expect(String(seen.clips.at(-1))).toMatch(/^talk,idea/);
});

// The kept end of a show expires after an hour. With a recording begun 0.9 hours later it can
// still be saved, with one begun after 1.1 hours it cannot.
test.each([
  { hours: 0.9, clips: 1 },
  { hours: 1.1, clips: 0 },
])('the end of a broadcast can be saved during a recording that begins within an hour: $hours', async (given) => {
  const { toggleLocalRecording, saveReplayClip, goVero, store, recorders, seen, notice } = setUp();
  goVero();
  await pass();
  recorders[0]?.give(box('moov') + box('mdat', 'goal'));
  await pass();
  patch(store, { isVero: false });
  await pass();
  // The computer may have slept.
  vi.setSystemTime(Date.now() + given.hours * 3_600_000);
  toggleLocalRecording();
  await pass();
  saveReplayClip();
  await pass(2000);
  expect(seen.clips).toHaveLength(given.clips);
  expect(notice()?.title).toBe(given.clips ? 'Clip saved' : 'Clip unavailable');
});

test('the buffer of the next broadcast contains nothing of an earlier one, not even its late last chunk', async () => {
  const { startReplayBuffer, saveReplayClip, goVero, store, recorders, notice } = setUp();
  startReplayBuffer();
  await pass();
  recorders[0]?.give(box('moov') + box('mdat'));
  await pass(10);
  // The show begins while the old buffer is still running. Its recorder delivers `last` 50 ms
  // later, when the new buffer is already in place, so late chunks must be kept apart by recorder.
  goVero();
  saveReplayClip();
  await pass(2000);
  expect([store.getState().replayAvailable, notice()?.title]).toEqual([false, 'Clip unavailable']);
});

test('a buffer that was started by hand follows a new program size', async () => {
  const { startReplayBuffer, store, running, recorders } = setUp();
  startReplayBuffer();
  await pass();
  recorders[0]?.give(box('moov') + box('mdat'));
  await pass();
  // Another orientation changes the size of the picture, so the old recorder cannot simply go on.
  // Recorder 1 takes over, and recorder 0 has to be stopped by then.
  patch(store, { quality: { ...store.getState().quality, orientation: 'portrait' } });
  await pass(4000);
  expect(running()).toEqual([1]);
});

test("if the buffer's recorder fails, its old content is never saved as the last seconds", async () => {
  const { startReplayBuffer, saveReplayClip, goVero, store, recorders, seen, notice } = setUp();
  goVero();
  await pass();
  recorders[0]?.give(box('moov') + box('mdat'));
  await pass();
  recorders[0]?.stop();
  await pass();
  // It restarts by itself, but not again and again.
  expect([store.getState().isReplayRunning, recorders.length]).toEqual([true, 2]);
  // The second failure follows shortly after the first restart. For the next 50 seconds the count
  // stays at 2, which keeps a broken encoder from being started in a tight loop.
  recorders[1]?.stop();
  await pass(50_000);
  expect([store.getState().isReplayRunning, recorders.length]).toEqual([false, 2]);
  await saveReplayClip();
  expect([store.getState().replayAvailable, notice()?.title]).toEqual([false, 'Clip unavailable']);
  patch(store, { isVero: false });
  // Off air, a buffer exists because the operator asked for it. If it fails, Studio says so in a
  // notice.
  startReplayBuffer();
  await pass();
  recorders.at(-1)?.stop();
  await pass();
  expect([notice()?.title, seen.held]).toEqual(['Replay buffer could not start', 0]);
});

test('a buffer that got no picture in time is empty: the start of the show is never saved as its end', async () => {
  const { saveReplayClip, goVero, store, recorders, notice } = setUp();
  goVero();
  await pass();
  // Just the init piece arrives. After ten seconds without a fragment the buffer counts as failed,
  // and the `last` chunk that stopping brings out holds old pictures, not the end of the show.
  recorders[0]?.give(box('moov'));
  // A busy encoder delivers its first fragment only when it is stopped.
  await pass(11_000);
  patch(store, { isVero: false });
  await pass();
  saveReplayClip();
  await pass(2000);
  expect([store.getState().replayAvailable, notice()?.title]).toEqual([false, 'Clip unavailable']);
});

test('a buffer that fails when the show begins is started again until it runs, and at once by "Save replay"', async () => {
  const { saveReplayClip, goVero, store, recorders, seen, notice } = setUp();
  const isRunning = () => store.getState().isReplayRunning;
  goVero();
  // Nothing is fed to the recorders, so each gives up after ten seconds. The first is replaced
  // immediately, the second is not.
  await pass(10_200);
  expect([recorders.length, isRunning()]).toEqual([2, true]);
  await pass(10_200);
  expect([recorders.length, isRunning()]).toEqual([2, false]);
  // There is nothing to save, but the press starts recorder 2 without waiting for the next
  // automatic attempt.
  await saveReplayClip();
  expect(notice()?.text).toMatch(/^The replay buffer had stopped/);
  await pass();
  expect([recorders.length, isRunning()]).toEqual([3, true]);
  await pass(10_200);
  expect([recorders.length, isRunning()]).toEqual([3, false]);
  await pass(60_000);
  // Recorder 3 was started by Studio itself within the last minute. Now that it gets content, a
  // clip can be saved again.
  recorders[3]?.give(box('moov') + box('mdat', 'goal'));
  await pass();
  saveReplayClip();
  await pass(2000);
  expect([seen.clips.length, notice()?.title]).toEqual([1, 'Clip saved']);

  // Off air, nothing starts by itself.
  recorders[3]?.stop();
  await pass();
  recorders[4]?.stop();
  await pass();
  patch(store, { isVero: false });
  await pass(120_000);
  expect([recorders.length, isRunning()]).toEqual([5, false]);
});

test('a buffer that stays empty is stopped; one in WebM fills, but cannot be saved', async () => {
  const { startReplayBuffer, saveReplayClip, recorders, seen, notice } = setUp({ types: /webm/ });
  startReplayBuffer();
  await pass(10_100);
  expect([notice()?.text, seen.held]).toEqual(['The replay buffer got no picture in time.', 0]);
  // A buffer started by hand is not restarted after its failure: this second press creates
  // recorder 1, the next in the row.
  startReplayBuffer();
  await pass();
  for (const chunk of ['head', 'more']) recorders[1]?.give(chunk);
  await pass(10);
  saveReplayClip();
  await pass(2000);
  expect(notice()?.title).toBe('Replay unavailable in this browser');
});

type Studio = ReturnType<typeof setUp>;
/**
 * The vocabulary of the two tables below. A step is one synchronous act, and the loops there let
 * 500 ms pass after it so that recorders can start, hand over and stop.
 */
const STEPS = {
  rec: (studio: Studio) => void studio.toggleLocalRecording(),
  /** "Record with Go Vero", and the button "Start recording". */
  tick: (studio: Studio) => studio.setRecordLocally(true),
  start: (studio: Studio) => void studio.startLocalRecording(),
  vero: (studio: Studio) => studio.goVero(),
  // The show goes off and on again within one step while the banner says `recovering`. This has to
  // count as the same show, unlike `end` followed by `vero`.
  recover: (studio: Studio) => {
    patch(studio.store, { isVero: false, recoveryBanner: { phase: 'recovering' } as StudioState['recoveryBanner'] });
    studio.goVero();
  },
  end: ({ store }: Studio) => patch(store, { isVero: false }),
  lost: ({ store }: Studio) =>
    patch(store, { isVero: false, veroFailure: { message: 'Lost.' }, veroEndReason: 'INGEST_CONNECTION_LOST' }),
  restart: (studio: Studio) => {
    patch(studio.store, { veroFailure: null });
    studio.goVero();
  },
  finer: ({ store }: Studio) => patch(store, { quality: { ...defaultQuality, videoBitrate: 9000 } }),
  fail: ({ recorders }: Studio) => recorders.at(-1)?.stop(),
  // Eight zero bytes where the size and type of a box should be. The recorder keeps running, but
  // its output can no longer be split into boxes.
  garble: ({ recorders }: Studio) => recorders.at(-1)?.give(number(0).repeat(2)),
  leave: (studio: Studio) => studio.dispose(),
  open: ({ store }: Studio) => webinar(store, 'open'),
  close: ({ store }: Studio) => webinar(store, 'ended'),
  /** GO VERO, which does not lead on air. */
  try: ({ store }: Studio) => {
    patch(store, { isStartingVero: true });
    patch(store, { isStartingVero: false });
  },
};

// Buffer and recording share a recorder where they can: in "rec vero" the show adds none. In "vero
// rec", recorder 0 of the buffer gives way to recorder 1, and after another "rec" the buffer goes
// on with recorder 2. A changed quality or garbled output prevents sharing, so both 0 and 1 run
// after "rec finer vero".
test.each<[steps: string, running: number[], isRecording: boolean]>([
  ['rec vero', [0], true],
  ['vero rec', [1], true],
  ['vero rec rec', [2], false],
  ['rec vero rec rec', [2], true],
  ['vero rec end', [1], true],
  ['vero rec end vero', [1], true],
  ['vero rec end rec', [], false],
  ['rec finer vero', [0, 1], true],
  ['vero finer rec rec', [0], false],
  ['rec vero fail', [2], true],
  ['rec vero garble', [0, 1], true],
  ['rec garble vero', [0, 1], true],
  ['vero rec leave', [], false],
  ['tick start', [0], true],
  ['tick start rec vero', [2], true],
  ['tick rec vero', [0], true],
  ['tick vero rec recover', [2], false],
  ['tick vero rec lost restart', [4], true],
  ['tick vero rec rec', [3], true],
  ['tick vero rec end vero', [4], true],
])('after "%s" the recorders %j run', async (steps, running, isRecording) => {
  const studio = setUp();
  for (const step of steps.split(' ')) {
    STEPS[step as keyof typeof STEPS](studio);
    await pass(500);
  }
  expect([studio.running(), studio.store.getState().isRecordingLocal]).toEqual([running, isRecording]);
  // Whatever the steps have led to, closing Studio must stop the recorders and release the
  // sources.
  studio.dispose();
  await pass(5000);
  expect([studio.running(), studio.seen.held]).toEqual([[], 0]);
});

// The number of files is the number of starts at the host, and a recording still runs at the end
// of each row. With "tick", the next show gets its own file: "vero rec end tick vero" gives 2, but
// "vero rec end vero" just 1. A recovered or restarted show continues its file.
test.each([
  ['tick vero end vero end vero', 3],
  ['vero rec end tick vero', 2],
  ['open rec close open', 2],
  ['vero rec end open vero end', 2],
  // The same show goes on.
  ['open vero rec end vero end', 1],
  ['vero rec recover', 1],
  ['vero rec lost restart', 1],
  ['vero rec lost open close open', 2],
  ['tick try try vero', 1],
  // The operator alone has started it, and ends it.
  ['vero rec end vero', 1],
  ['open rec close vero open', 2],
  // What is recorded before a show belongs to it.
  ['rec vero', 1],
  ['vero end rec vero', 1],
  ['vero rec end rec rec vero', 2],
])('after "%s" there are %i files', async (steps, files) => {
  const studio = setUp();
  for (const step of steps.split(' ')) {
    STEPS[step as keyof typeof STEPS](studio);
    await pass(500);
  }
  expect([
    studio.seen.host.filter((call) => call === 'start').length,
    studio.store.getState().isRecordingLocal,
  ]).toEqual([files, true]);
});

test('a clip joins the output of several recorders, each cut where the next begins; a recording has only its own', async () => {
  const { toggleLocalRecording, saveReplayClip, goVero, recorders, seen } = setUp();
  goVero();
  await pass(1000);
  // Recorder 0 began at about 0 seconds and recorder 1 takes over at 1.5, hence `cut 1.5`.
  // Recorder 1 then runs for two seconds before recorder 2 begins, hence `cut 2.0`. A cut is
  // counted from the start of its own recorder.
  recorders[0]?.give(head('own1') + fragment(0, 'talk'));
  await pass(500);
  toggleLocalRecording();
  await pass(2000);
  recorders[1]?.give(head('file') + fragment(0, 'song'));
  toggleLocalRecording();
  await pass(50);
  // Fifty milliseconds after the press, the recorder of the recording still runs beside its
  // successor. This overlap avoids a gap in the buffer, and the cuts take the doubled part out
  // again.
  expect(recorders.map(({ state }) => state)).toEqual(['inactive', 'recording', 'recording']);
  await pass(500);
  saveReplayClip();
  recorders[2]?.give(head('own2') + fragment(0, 'clap'));
  await pass();
  expect(String(seen.clips)).toBe('own1,talk,last,cut 1.5,file,song,last,cut 2.0,own2,clap');
  expect(seen.host).toEqual(['start', 'song', 'last', 'stop']);
});

test('a clip contains only what was on air, even if a recording runs longer', async () => {
  const { toggleLocalRecording, saveReplayClip, goVero, store, recorders, seen } = setUp();
  const give = (chunk: string) => recorders[0]?.give(chunk);
  toggleLocalRecording();
  await pass(1200);
  // The show is on air from second 1.2 to about 3.5 of the shared recorder. `test` and `half`
  // begin at 0 and 1, before the show, so they are left out; `show` begins at 2 and is the first
  // in the clip.
  goVero();
  give(head('file') + fragment(0, 'test'));
  await pass(2300);
  give(fragment(1, 'half') + fragment(2, 'show'));
  await pass(10);
  patch(store, { isVero: false });
  saveReplayClip();
  await pass(1000);
  // `bye!` begins at second 3 and contains the end of the show, so it is taken and cut at 3.5;
  // `oops` begins at 4 and is left out. The recording receives these fragments uncut, and the host
  // notes just the last name of each chunk.
  give(fragment(3, 'bye!') + fragment(4, 'oops'));
  await pass();
  expect(String(seen.clips)).toBe('file,show,bye!,cut 3.5');
  expect(seen.host).toEqual(['start', 'test', 'show', 'oops']);
});
