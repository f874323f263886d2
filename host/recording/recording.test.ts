/*
 * Tests recording, clips and snapshots from the bridge down to the files on disk, mostly with the
 * real FFmpeg and FFprobe. Each test gets a fresh home folder, starts one or more hosts over it,
 * sends requests by channel name, and then looks at the answers and the files. Several hosts over
 * the same home stand for successive starts of the program: they share what is on disk, but
 * neither settings nor running recordings. The films are generated once while the module loads,
 * and tests cut them at fragment borders to control what has arrived at a given moment.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statfsSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import { createSignal, findProgram, type Page } from '../../shell/index';
import type { MediaTools } from '../ffmpeg/search';
import type { StudioConfig } from '../files/accountSettings';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { createRecording } from './recording';

/**
 * An empty path makes the generation of FILM below throw, so without FFmpeg this module fails
 * while loading, before a test runs.
 */
const TOOLS = { ffmpegPath: findProgram('ffmpeg') ?? '', ffprobePath: findProgram('ffprobe') ?? '' };

/**
 * Four seconds of a browser's recording: a head, and a fragment for each second. The sound beeps at each full second.
 * Its timestamps jump after the second beep, as they do when a recorder is busy.
 */
const record = ({ picture = 4, lateMs = 27, codec = 'libopus' } = {}) =>
  execFileSync(TOOLS.ffmpegPath, [
    ...`-v error -f lavfi -i testsrc=s=64x36:r=30:d=${picture} -f lavfi -i sine=r=48000:d=4`.split(' '),
    ...['-af', "volume='lt(mod(t,1),0.1)':eval=frame", '-ac', '2', '-c:a', codec],
    ...['-bsf:a', `setts=ts=TS+gte(TS\\,1.5/TB)*${lateMs / 1000}/TB`],
    ...'-pix_fmt yuv420p -g 30 -bf 0 -movflags frag_keyframe+empty_moov+default_base_moof -f mp4 -'.split(' '),
  ]);
const FILM = record();
/**
 * Byte offset where a fragment begins, counted from 0. Latin-1 gives one character per byte, so
 * text positions are byte positions, and the 4 bytes of the box's size come before its name.
 * fragmentAt(0) is thus also the length of the head. A number beyond the last fragment gives NaN.
 */
const fragmentAt = (number: number): number =>
  ([...FILM.toString('latin1').matchAll(/moof/g)][number]?.index ?? Number.NaN) - 4;
/**
 * Not a playable film. It is used without media tools, where only its length is compared.
 */
const WEBM = Buffer.from([0x1a, 0x45, 0xdf, 0xa3, 1, 2, 3, 4]);

const probe = (file: unknown) => {
  const given = ['-v', 'error', '-show_format', '-show_streams', '-of', 'json', String(file)];
  const { format, streams } = JSON.parse(execFileSync(TOOLS.ffprobePath, given, { encoding: 'utf8' }));
  const codecs = streams.map(({ codec_name }: { codec_name: string }) => codec_name).join();
  return { codecs, start: Number(format.start_time), seconds: Math.round(format.duration), title: format.tags.title };
};

let home = '';
/**
 * Newest first, because a mount can lie on top of an earlier one and has to be taken off before
 * it.
 */
const mounted: string[] = [];
const mount = (place: string, ...given: string[]) => {
  execFileSync('mount', [...given, place], { stdio: 'pipe' });
  mounted.unshift(place);
};
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'varnelo-recording-'));
  for (const name of ['Videos', 'Shows', 'Snapshots', 'Replays', 'Clips']) mkdirSync(join(home, name));
});
afterEach(() => {
  // This has to come before the removal, which would otherwise run into mounted folders. spawnSync
  // does not throw if a test has already pulled the disk, and splice leaves an empty list for the
  // next test.
  for (const place of mounted.splice(0)) spawnSync('umount', ['-l', place]);
  rmSync(home, { recursive: true });
});
const names = (folder = 'Videos') => readdirSync(join(home, folder)).sort();
const put = (path: string, content: string | Buffer = 'theirs') => {
  // The files are executable because some tests put a shell script in the place of FFmpeg.
  writeFileSync(join(home, path), content, { mode: 0o755 });
  return join(home, path);
};

type Answer = { ok: boolean; [field: string]: unknown };

/** One run of the host. */
const startHost = (tools: MediaTools | null = TOOLS, account = 'ines') => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const pushed = createSignal();
  const pageGone = createSignal<[string]>();
  // Plays the part of the desktop. chosen is the answer of the folder dialog, where undefined
  // means cancelled, and shown collects the names of revealed files.
  const desktop = { chosen: undefined as string | undefined, shown: [] as string[] };
  // Lives only as long as this host. A later host over the same home therefore records into Videos
  // again, whatever folder was chosen before.
  let config: StudioConfig = {};
  const quiet = () => true;
  const { cleanup: shutdown } = createRecording({
    bridge,
    mainWindow: { push: () => pushed.emit(), onPageGone: pageGone.listen, onPageNavigated: createSignal().listen },
    profileFolder: home,
    defaultFolder: join(home, 'Videos'),
    wholeRecordingFolder: join(home, 'Whole'),
    settings: {
      account: () => account,
      readStudioConfig: () => config,
      writeStudioConfig: (fields) => {
        config = fields;
        return true;
      },
    },
    studioFiles: {
      snapshotsDir: () => join(home, 'Snapshots'),
      replaysDir: () => join(home, 'Replays'),
      clipsDir: () => join(home, 'Clips'),
    },
    // null stands for missing tools, because passing undefined to startHost would select the
    // default TOOLS.
    findMediaTools: () => tools ?? undefined,
    chooseFolder: async () => desktop.chosen,
    showItemInFolder: async (file) => void desktop.shown.push(basename(file)),
    log: { info: quiet, warn: quiet, error: quiet },
  });
  const ask = async <Given = Answer>(channel: string, request?: unknown) =>
    (await bridge.call(channel, request, {} as Page)) as Given;
  const append = (bytes: Uint8Array) => bridge.call('recording:append', bytes, {} as Page);
  return {
    ask,
    append,
    record: async (bytes: Uint8Array, request: object = { fileName: 'show.mp4', metadata: { title: 'Show' } }) => {
      const started = await ask('recording:start', request);
      // Chunks of 5000 bytes pay no regard to fragment borders, so the host has to find these
      // itself. The appends are not awaited, and are sent even if the start was refused; a
      // following stop must still come after them.
      for (let at = 0; at < bytes.length; at += 5000) append(bytes.subarray(at, at + 5000));
      return started;
    },
    stop: () => ask('recording:stop'),
    finishInterrupted: () => ask<Answer[]>('recording:finish-interrupted'),
    onStopRequest: pushed.listen,
    crashPage: () => pageGone.emit('crashed'),
    shutdown,
    desktop,
  };
};

test('a recording becomes one file with AAC and tags, and does not replace another file', async () => {
  const host = startHost();
  await host.record(FILM);
  // The name is free when the recording starts and taken when it ends, so the finished file has to
  // move on to show-1.mp4.
  put('Videos/show.mp4');
  const end = await host.stop();
  expect(end).toMatchObject({ ok: true, filePath: join(home, 'Videos/show-1.mp4'), seekVerified: true, warnings: [] });
  expect(probe(end.filePath)).toEqual({ codecs: 'h264,aac', start: 0, seconds: 4, title: 'Show' });
  expect(names()).toEqual(['show-1.mp4', 'show.mp4']);
  expect(readFileSync(join(home, 'Videos/show.mp4'), 'utf8')).toBe('theirs');
  expect(await host.stop()).toEqual({ ok: false, message: 'No active recording.' });
  await host.record(FILM);
  // This stop is not awaited, so the next recording starts while the first may still be being
  // finished. The repeated stop with the same startedAt gets the same answer and leaves the new
  // recording running, as the plain stop after it shows.
  const first = host.ask('recording:stop', { startedAt: 1 });
  await host.record(FILM);
  expect(await host.ask('recording:stop', { startedAt: 1 })).toEqual(await first);
  expect(await host.stop()).toMatchObject({ ok: true });
  expect(await startHost().finishInterrupted()).toEqual([]);
});

/** When the beeps can be heard, in seconds from the first sound. */
const beeps = (file: unknown): number[] => {
  // Decodes to 4000 signed samples per second. A loud sample starts a new beep if the last loud
  // one is more than 2000 samples, or half a second, back. A beep lasts 0.1 seconds, so the first
  // ends near sample 400, and the one at sample 4000 counts as new and gives 1.
  const given = ['-v', 'error', '-i', String(file), ...'-ac 1 -ar 4000 -f s8 -'.split(' ')];
  const samples = new Int8Array(execFileSync(TOOLS.ffmpegPath, given));
  const starts: number[] = [];
  let lastLoud = -Infinity;
  for (const [index, level] of samples.entries()) {
    if (level < 8) continue;
    if (index - lastLoud > 2000) starts.push(index / 4000);
    lastLoud = index;
  }
  return starts;
};

// From 1.5 seconds on, the timestamps of the sound are shifted by lateMs. A shift of 400 ms is a
// real gap and must stay, so the beeps of seconds 2 and 3 are heard at 2.4 and 3.4. A shift of 27
// ms lies within the tolerance of 0.08 seconds, so full seconds are expected.
test.each([
  { name: 'late by a little', given: {}, heard: [0, 1, 2, 3] },
  { name: 'early by a little', given: { lateMs: -27 }, heard: [0, 1, 2, 3] },
  { name: 'a gap', given: { lateMs: 400 }, heard: [0, 1, 2.4, 3.4] },
  { name: 'a gap in AAC', given: { lateMs: 400, codec: 'aac' }, heard: [0, 1, 2.4, 3.4] },
  { name: 'a picture that ends before its sound', given: { picture: 1 }, heard: [0, 1, 2, 3] },
])('sound is in sync: $name', async ({ given, heard }) => {
  const host = startHost();
  await host.record(record(given));
  const { filePath, message } = await host.stop();
  expect(message).toBeUndefined();
  // A beep too many has no expected time and gives NaN, which fails the comparison below. A
  // missing one shows in the length.
  const offBy = beeps(filePath).map((at, second) => Math.abs(at - (heard[second] ?? Number.NaN)));
  expect([offBy.length, Math.max(...offBy) < 0.08]).toEqual([4, true]);
});

test.each([
  [{ fileName: 'my show?.MP4' }, [], 'my-show-.MP4'],
  [{ fileName: '../../show', format: 'WEBM' }, [], '..-..-show.webm'],
  [{ fileName: 'show.mp4' }, ['show.part.fmp4'], 'show-1.mp4'],
  [{ fileName: 'show.mp4' }, ['show.finalizing.mp4'], 'show-1.mp4'],
  [{ fileName: 'show.mp4' }, ['show.part.mp4', 'show-1.mp4'], 'show-2.mp4'],
])('%j next to %j is named %s', async (request, others, expected) => {
  // A name counts as taken if its finished file, its part file or its finalizing file exists. In
  // the last case show is blocked by a part file and show-1 by a finished one, which leaves
  // show-2.
  for (const name of others) put(`Videos/${name}`);
  const host = startHost();
  // The answer to the start already names the finished file, not the part file that is being
  // written.
  expect((await host.record(FILM, request)).filePath).toBe(join(home, 'Videos', expected));
  host.crashPage();
});

test('only one recording runs at a time, even while the first one is starting', async () => {
  const host = startHost();
  const [first, second] = await Promise.all([host.ask('recording:start'), host.ask('recording:start')]);
  expect([first.ok, second.message]).toEqual([true, 'A recording is already in progress.']);
  // No chunk was sent, so even the stop of the recording that did start answers with a failure.
  expect((await host.stop()).ok).toBe(false);
});

const SOUND = execFileSync(TOOLS.ffmpegPath, [
  ...'-v error -f lavfi -i sine=r=48000:d=0.3 -c:a libopus -movflags empty_moov -f mp4 -'.split(' '),
]);

test.each([
  ['nothing', FILM.subarray(0, 0)],
  ['a head', FILM.subarray(0, fragmentAt(0))],
  ['only sound', SOUND],
])('a recording that ends before its first picture leaves no file: %s', async (_, media) => {
  const host = startHost();
  await host.record(media);
  const end = await host.stop();
  expect([end.message, end.recoverablePath, names()]).toEqual(['Recording data is empty.', undefined, []]);
  // The same media once more, but now the page crashes instead of stopping. The interrupted
  // recording must then leave neither a file nor a report.
  await host.record(media);
  host.crashPage();
  expect([await host.finishInterrupted(), names()]).toEqual([[], []]);
});

test('an interrupted recording is finished when its disk is back, whoever signs in, and told to its own account', async () => {
  const host = startHost();
  await host.record(FILM);
  host.crashPage();
  await host.shutdown();
  // The disk is imitated by a rename. The empty folder put in its place exists but lacks the part
  // file, and the host must not conclude from this that the recording is lost.
  renameSync(join(home, 'Videos'), join(home, 'Unplugged'));
  mkdirSync(join(home, 'Videos'));
  expect(await startHost().finishInterrupted()).toEqual([]);
  rmdirSync(join(home, 'Videos'));
  renameSync(join(home, 'Unplugged'), join(home, 'Videos'));
  // Another account's start finishes the file but gets no report. The result is kept until the
  // recording's own account asks, and is then told once.
  expect(await startHost(TOOLS, 'omar').finishInterrupted()).toEqual([]);
  expect(names()).toEqual(['show.mp4']);
  expect(await startHost().finishInterrupted()).toMatchObject([{ ok: true, filePath: join(home, 'Videos/show.mp4') }]);
  expect(await startHost().finishInterrupted()).toEqual([]);
});

test('without FFmpeg an MP4 is refused and leaves nothing, a WebM is kept as it was recorded', async () => {
  const host = startHost(null);
  expect((await host.record(FILM)).message).toMatch(
    /^Recording is unavailable because its bundled media tools are missing/,
  );
  expect(names()).toEqual([]);
  await host.record(WEBM, { format: 'webm', fileName: 'show' });
  expect(await host.stop()).toMatchObject({ ok: true, directPublish: true, bytes: WEBM.length });
  expect(names()).toEqual(['show.webm']);
});

// The loop in the scripts leaves the last argument in $last, which is the output path. The cases
// are a half-written output with an error code, success without output, success with an unreadable
// output, and a program that does not exist.
test.each([
  ['fails', 'for last; do :; done; echo half > "$last"; exit 3', 'FFmpeg could not finalize the recording: exit 3'],
  ['writes nothing', 'true', 'FFmpeg did not create a valid recording file.'],
  ['writes nonsense', 'for last; do :; done; echo half > "$last"', 'FFprobe rejected the recording'],
  ['has been removed', undefined, 'The bundled media finalizer is unavailable'],
])('when FFmpeg %s, the part file stays whole, and the next start finishes it', async (_name, script, message) => {
  const host = startHost({ ...TOOLS, ffmpegPath: script ? put('ffmpeg', `#!/bin/sh\n${script}`) : join(home, 'gone') });
  await host.record(FILM);
  const end = await host.stop();
  expect(end.message).toContain(message);
  expect(names()).toEqual(['show.part.mp4']);
  expect(readFileSync(String(end.recoverablePath)).equals(FILM)).toBe(true);
  // This host has the real FFmpeg again, so it can finish the part file that the broken one left
  // whole.
  expect(await startHost().finishInterrupted()).toMatchObject([{ ok: true }]);
  expect(names()).toEqual(['show.mp4']);
});

test.each<[string, (folder: string) => void]>([
  ['its folder is renamed', (folder) => renameSync(folder, `${folder}-old`)],
  ['its folder is removed', (folder) => rmSync(folder, { recursive: true })],
  [
    'another file takes its name',
    (folder) => {
      rmSync(join(folder, 'show.part.mp4'));
      put('Shows/show.part.mp4');
    },
  ],
])('when %s, the page is told, and the whole recording is saved in the default folder', async (_, take) => {
  const host = startHost();
  host.desktop.chosen = join(home, 'Shows');
  await host.ask('recording:choose-folder');
  await host.record(FILM.subarray(0, fragmentAt(2)));
  take(join(home, 'Shows'));
  host.append(FILM.subarray(fragmentAt(2), fragmentAt(3)));
  // The loss is only noticed after a write, so the answer is polled. An empty chunk adds nothing
  // to the recording and still returns its current state.
  await vi.waitFor(async () =>
    expect(await host.append(Buffer.alloc(0))).toMatchObject({
      ok: false,
      message: `The recording has disappeared from ${join(home, 'Shows')}.`,
    }),
  );
  // Data that arrives after the problem was reported still counts: the saved file must have all 4
  // seconds. The host can read the removed file through its open handle.
  host.append(FILM.subarray(fragmentAt(3)));
  const { filePath } = await host.stop();
  expect([filePath, probe(filePath).seconds]).toEqual([join(home, 'Videos/show.mp4'), 4]);
  expect(await startHost().finishInterrupted()).toEqual([]);
});

test.each([
  ['that goes on avoids the folder that has just failed', { goesOn: true }, 'Videos'],
  ['of later does not: its disk may be fine again', {}, 'Shows'],
])('a recording %s', async (_, request, folder) => {
  const host = startHost();
  host.desktop.chosen = join(home, 'Shows');
  await host.ask('recording:choose-folder');
  await host.record(FILM.subarray(0, fragmentAt(2)));
  rmSync(join(home, 'Shows/show.part.mp4'));
  host.append(FILM.subarray(fragmentAt(2), fragmentAt(3)));
  await vi.waitFor(async () => expect(await host.append(Buffer.alloc(0))).toMatchObject({ ok: false }));
  await host.stop();
  // The folder itself works again, so the test of the folder succeeds. Whether the next recording
  // uses it depends on goesOn alone.
  expect(await host.ask('recording:try-folder')).toEqual({ ok: true });
  const { filePath } = await host.record(FILM, { fileName: 'next.mp4', ...request });
  expect(filePath).toBe(join(home, folder, 'next.mp4'));
  await host.stop();
});

/** True while the system still holds a part of the file in memory. Not every file system reports this. */
const isHeldBack = (path: string): boolean => {
  try {
    // filefrag marks ranges with delalloc while their place on the disk has not been decided,
    // which means that the data is still in memory.
    return execFileSync('filefrag', ['-v', path], { encoding: 'utf8', stdio: 'pipe' }).includes('delalloc');
  } catch {
    return false;
  }
};

test('a power cut loses only the last moment of a recording', async ({ skip }) => {
  // A file that was written just now has to be reported as held back. Otherwise the check below
  // would pass without proving anything.
  if (!isHeldBack(put('fresh', FILM))) skip('This file system does not tell what is on the disk.');
  const host = startHost();
  await host.record(FILM);
  await vi.waitFor(() => expect(isHeldBack(join(home, 'Videos/show.part.mp4'))).toBe(false));
  expect(names()).toEqual(['show.part.mp4']);
  host.crashPage();
});

/** Limits the size of files that this process can write, as FAT does for every process. */
const limitFiles = (bytes: number | 'unlimited') =>
  execFileSync('prlimit', [`--pid=${process.pid}`, `--fsize=${bytes}:`]);

test('a recording that reaches the largest file size continues in a second file, and both are finished', async () => {
  const host = startHost();
  // The limit lies 500 bytes inside the third fragment. The first file keeps the head and two
  // fragments, and the second begins with the same head and takes the other two, so each lasts 2
  // seconds.
  limitFiles(fragmentAt(2) + 500);
  try {
    await host.record(FILM);
    await vi.waitFor(() => expect(names()).toEqual(['show-1.part.mp4', 'show.part.mp4']));
    expect(await host.append(Buffer.alloc(0))).toEqual({ ok: true });
  } finally {
    // The limit holds for the whole test process and is inherited by the programs it starts, so it
    // is lifted even after a failure, and before the stop lets FFmpeg write.
    limitFiles('unlimited');
  }
  const { filePath, earlier } = await host.ask<Answer & { earlier: Answer[] }>('recording:stop');
  expect([filePath, earlier[0]?.filePath]).toEqual([join(home, 'Videos/show-1.mp4'), join(home, 'Videos/show.mp4')]);
  for (const file of [filePath, earlier[0]?.filePath])
    expect(probe(file)).toEqual({ codecs: 'h264,aac', start: 0, seconds: 2, title: 'Show' });
  expect(names()).toEqual(['show-1.mp4', 'show.mp4']);
});

/** Not even root can in some containers. */
const canMount = spawnSync('unshare', ['--mount', 'true']).status === 0;

/** The folder "Shows" on a small disk, chosen for recordings. */
const startWithDisk = async (tools = TOOLS) => {
  const [disk, place] = [join(home, 'disk'), join(home, 'media')];
  const shows = join(place, 'Shows');
  for (const folder of [disk, place]) mkdirSync(folder);
  // The disk stays mounted at its own path, and the recordings see it through a second mount.
  // Pulling removes only that second one, so the files survive and are back after plugIn.
  const plugIn = () => mount(place, '--bind', disk);
  mount(disk, '-t', 'tmpfs', '-o', 'size=100m', 'tmpfs');
  plugIn();
  const host = startHost(tools);
  host.desktop.chosen = shows;
  await host.ask('recording:choose-folder');
  const others = join(disk, 'other films');
  return {
    host,
    shows,
    plugIn,
    // A lazy unmount succeeds although the host holds a file open. The path is gone at once, while
    // the open handle still reaches the disk.
    pull: () => execFileSync('umount', ['-l', place]),
    lock: () => execFileSync('mount', ['-o', 'remount,bind,ro', place]),
    fill: (freeMegabytes: number) => {
      const { bavail, bsize } = statfsSync(disk);
      // Reserves all free space except the given number of megabytes. With 100 MB free, fill(60)
      // takes 40.
      execFileSync('fallocate', ['-l', String(bavail * bsize - freeMegabytes * 1024 ** 2), others]);
    },
    empty: () => rmSync(others),
    placeNow: async () => [
      (await host.ask('recording:get-folder')).folder,
      (await host.ask('recording:get-storage')).folder,
    ],
  };
};
type Disk = Awaited<ReturnType<typeof startWithDisk>>;

test.runIf(canMount).each<[string, (disk: Disk) => void, RegExp]>([
  ['away', ({ pull }) => pull(), /Shows is not available\.$/],
  ['read-only', ({ lock }) => lock(), /^The disk is read-only\.$/],
  ['full', ({ fill }) => fill(60), /^The disk has too little room\.$/],
])(
  'while the chosen disk is %s, a recording goes to the usual folder, and all speak of that',
  async (_, harm, reason) => {
    const disk = await startWithDisk();
    const { host, shows, placeNow } = disk;
    harm(disk);
    // Before the recording it is enough that one of the two answers names the chosen folder. Once
    // it runs, both have to name Videos.
    expect(await placeNow()).toContain(shows);
    const refused = { folder: shows, reason: expect.stringMatching(reason) };
    expect((await host.ask('recording:try-folder')).message).toMatch(/ Recordings go to .*Videos\.$/);
    expect(await host.record(FILM)).toMatchObject({ ok: true, filePath: join(home, 'Videos/show.mp4'), refused });
    expect(await placeNow()).toEqual([join(home, 'Videos'), join(home, 'Videos')]);
    expect(await host.stop()).toMatchObject({ ok: true });
  },
);

test.runIf(canMount).each<[string, (disk: Disk) => void, RegExp, isFinished: boolean]>([
  ['becomes full', ({ fill }) => fill(20), /^The disk has too little room\.$/, true],
  ['is pulled', ({ pull }) => pull(), /^The recording has disappeared from/, false],
])(
  'when the disk %s, the recording goes on elsewhere, and nothing is missing in its first file',
  async (_, harm, reason, isFinished) => {
    const disk = await startWithDisk();
    const { host, shows, plugIn } = disk;
    await host.record(FILM.subarray(0, fragmentAt(2)));
    harm(disk);
    host.append(FILM.subarray(fragmentAt(2)));
    const { message } = await vi.waitUntil(async () => {
      const answer = (await host.append(Buffer.alloc(0))) as Answer;
      return !answer.ok && answer;
    });
    expect(message).toMatch(reason);
    // Not awaited, because the page starts the next recording at once, while the first is still
    // being finished.
    const first = host.stop();
    expect(await host.record(FILM, { fileName: 'rest.mp4', goesOn: true })).toMatchObject({
      filePath: join(home, 'Videos/rest.mp4'),
    });
    expect(await host.stop()).toMatchObject({ ok: true });

    const whole = { ok: true, filePath: join(shows, 'show.mp4') };
    // A full disk still allows the first file to be finished. A pulled one does not, so that
    // recording is postponed, stays unreported while the disk is away, and is finished after it
    // has been plugged in again.
    expect(await first).toMatchObject(isFinished ? whole : { ok: false, isPostponed: true });
    if (!isFinished) {
      expect(await host.finishInterrupted()).toEqual([]);
      plugIn();
      expect(await host.finishInterrupted()).toMatchObject([whole]);
    }
    expect(probe(whole.filePath).seconds).toBe(4);
  },
);

/**
 * Runs in the folder of the script, which is the test's home. The first call leaves a marker,
 * pulls the disk and fails. Later calls find the marker and go on to the real FFmpeg.
 */
const PULL_ONCE = 'cd "$(dirname "$0")"; [ -e pulled ] || { touch pulled; umount -l media; exit 1; }';

test.runIf(canMount).each<[string, ffmpeg: string, (disk: Disk) => void, (disk: Disk) => void]>([
  ['has no room for the finished copy', '', ({ fill }) => fill(0), ({ empty }) => empty()],
  ['is pulled while the recording is being saved', PULL_ONCE, () => {}, ({ plugIn }) => plugIn()],
])('a disk that %s is told once, and later the recording is finished', async (_, ffmpeg, harm, mend) => {
  const ffmpegPath = put('ffmpeg', `#!/bin/sh\n${ffmpeg}\nexec ${TOOLS.ffmpegPath} "$@"`);
  const disk = await startWithDisk({ ...TOOLS, ffmpegPath });
  const { host, shows } = disk;
  await host.record(FILM);
  // Waits until more than two fragments are on the disk. Filling it earlier could hit the writing
  // of the recording instead of the finishing.
  await vi.waitUntil(() => statSync(join(shows, 'show.part.mp4')).size > fragmentAt(2));
  harm(disk);
  expect(await host.stop()).toMatchObject({
    ok: false,
    isPostponed: true,
    message: expect.stringContaining('Studio finishes show.mp4 later'),
  });
  // The stop has already told of the delay, so asking again while the disk is still unusable must
  // stay silent.
  expect(await host.finishInterrupted()).toEqual([]);
  mend(disk);
  expect(await host.finishInterrupted()).toMatchObject([{ ok: true, filePath: join(shows, 'show.mp4') }]);
  expect([await host.finishInterrupted(), readdirSync(shows)]).toEqual([[], ['show.mp4']]);
});

test.each([
  ['a file that broke off', Buffer.alloc(0)],
  ['one that a power cut has filled with zeros', Buffer.alloc(50_000)],
])("%s inside a fragment's index is finished; a running one and a stranger's are left alone", async (_, rest) => {
  const host = startHost();
  put('Videos/download.part.mp4', FILM);
  // Breaks off 120 bytes into the fourth fragment, so three whole fragments, or 3 seconds, can be
  // saved.
  await host.record(Buffer.concat([FILM.subarray(0, fragmentAt(3) + 120), rest]));
  expect(await host.finishInterrupted()).toEqual([]);
  host.crashPage();
  // Both requests are sent together. One of them gets the result and the other an empty list, so
  // the file is not finished or reported twice.
  const [[end], again] = await Promise.all([host.finishInterrupted(), host.finishInterrupted()]);
  expect(probe(end?.filePath)).toEqual({ codecs: 'h264,aac', start: 0, seconds: 3, title: 'Show' });
  expect(again).toEqual([]);
  expect(names()).toEqual(['download.part.mp4', 'show.mp4']);
});

test('a part file that cannot be finished is kept, and reported only a few times', async () => {
  const host = startHost();
  await host.record(Buffer.from('not a film'));
  await host.stop();
  const told: number[] = [];
  for (let start = 0; start < 4; start++) {
    const again = startHost();
    told.push((await again.finishInterrupted()).length, (await again.finishInterrupted()).length);
  }
  // Two answers for each of four starts. The first three starts report the failure at their first
  // request only, and the fourth no longer mentions it.
  expect(told).toEqual([1, 0, 1, 0, 1, 0, 0, 0]);
  expect(names()).toEqual(['show.part.mp4']);
});

test("a part file that others' starts have given up is reported to its own account once, and not tried again", async () => {
  const host = startHost();
  await host.record(Buffer.from('not a film'));
  await host.stop();
  // Three starts under another account use up the attempts without a report. The recording's own
  // account is still told once.
  for (let start = 0; start < 3; start++) expect(await startHost(TOOLS, 'omar').finishInterrupted()).toEqual([]);
  expect(await startHost().finishInterrupted()).toMatchObject([{ ok: false }]);
  expect(await startHost().finishInterrupted()).toEqual([]);
});

test("a quit takes the page's last chunk, waits for no slow FFmpeg, and leaves the rest to the next start", async () => {
  const host = startHost({ ...TOOLS, ffmpegPath: put('ffmpeg', '#!/bin/sh\nexec sleep 600') });
  await host.record(FILM.subarray(0, fragmentAt(2)));
  host.onStopRequest(() =>
    setTimeout(() => {
      host.append(FILM.subarray(fragmentAt(2)));
      host.stop();
    }, 50),
  );
  await host.shutdown();
  const [end] = await startHost().finishInterrupted();
  expect(probe(end?.filePath).seconds).toBe(4);
});

test('a clip starts at 0; one that cannot be finished is saved as buffered; both are listed', async () => {
  put('Clips/old.MP4');
  for (const name of ['a.part.mp4', 'b.finalizing.mp4', 'notes.txt']) put(`Clips/${name}`);
  // The fragments begin at second 2 of the film, so a clip that starts at 0 shows that its
  // timestamps were moved.
  const media = { init: FILM.subarray(0, fragmentAt(0)), fragments: [FILM.subarray(fragmentAt(2))], seconds: 2 };
  const host = startHost();
  const clip = await host.ask('clip:save', media);
  expect(probe(clip.filePath)).toEqual({ codecs: 'h264,aac', start: 0, seconds: 2, title: 'VarNelo Vero replay' });
  // Without media tools the clip keeps the sound as it was buffered, which is why the codec is
  // Opus here and AAC above.
  const raw = await startHost(null).ask('clip:save', media);
  expect(probe(raw.filePath).codecs).toBe('h264,opus');
  expect((await host.ask('clip:save', { ...media, fragments: [Buffer.alloc(0)] })).ok).toBe(false);

  const { clips } = await host.ask<{ clips: Answer[] }>('clip:list');
  // The later clip comes first. The list covers both folders, Replays and Clips, and leaves out
  // part files, finalizing files and other types.
  expect(clips.map(({ filePath }) => filePath)).toEqual([raw.filePath, clip.filePath, join(home, 'Clips/old.MP4')]);
  expect(names('Replays')).toHaveLength(2);
});

/**
 * A run from the given fragment to the end of the film. Its timestamps are kept, so the cut is
 * counted from the start of the film: runOf(2, 3.49) lasts 1.49 seconds and has 45 pictures.
 */
const runOf = (from: number, cutAtSeconds?: number) => ({
  init: FILM.subarray(0, fragmentAt(0)),
  fragments: [FILM.subarray(fragmentAt(from))],
  cutAtSeconds,
});

// The first case has 45, 15 and 90 pictures, together 150, or 5 seconds at 30 per second. In the
// second, a run from 3 to 4 seconds is cut only at 5, so it fills 2 seconds with 30 pictures; with
// the 4 seconds of the last run this makes 6 seconds but again 150 pictures.
test.each([
  { name: 'each is cut', earlier: [runOf(2, 3.49), runOf(0, 0.49)], last: 2.99, pictures: 150, seconds: 5 },
  { name: 'one ends too early', earlier: [runOf(3, 5)], last: undefined, pictures: 150, seconds: 6 },
  { name: 'one picture of the first', earlier: [runOf(2, 2.03)], last: undefined, pictures: 121, seconds: 4 },
  { name: 'one alone is cut', earlier: [], last: 1.99, pictures: 60, seconds: 2 },
])('runs become one clip whose sound is as long as its picture: $name', async ({ earlier, last, ...expected }) => {
  const { filePath } = await startHost().ask('clip:save', { ...runOf(0, last), earlier, seconds: 5 });
  const decoded = (given: string) =>
    execFileSync(TOOLS.ffmpegPath, ['-v', 'fatal', '-i', String(filePath), ...given.split(' '), '-']).length;
  expect(probe(filePath)).toMatchObject({ codecs: 'h264,aac', start: 0, seconds: expected.seconds });
  // Gray video has one byte per pixel, so the length divided by 64 × 36 is the number of pictures.
  // Likewise, mono sound of 8 bits at 48 kHz has 48,000 bytes per second.
  expect(
    Math.abs(decoded('-vsync passthrough -pix_fmt gray -f rawvideo') / (64 * 36) - expected.pictures),
  ).toBeLessThan(2);
  expect(Math.abs(decoded('-ac 1 -f u8') / 48_000 - expected.seconds)).toBeLessThan(0.1);
  expect(names('Replays')).toHaveLength(1);
});

test('runs that cannot be joined are saved one by one', async () => {
  const broken = { init: Buffer.from('not a'), fragments: [Buffer.from('film')], cutAtSeconds: 1 };
  // Both runs are saved, the broken one too, and the answer names the file of the last run, which
  // can be played.
  const clip = await startHost().ask('clip:save', { ...runOf(0), earlier: [broken], seconds: 5 });
  expect([probe(clip.filePath).seconds, names('Replays').length]).toEqual([4, 2]);
});

test('snapshots taken at the same moment do not replace each other', async () => {
  const host = startHost();
  // The three forms are a data URL, plain Base64 and a data URL with nothing after the comma. The
  // last one gets a message instead of a file.
  const saved = await Promise.all(
    ['data:image/png;base64,QQ==', 'Qg==', 'data:,'].map((base64) => host.ask('snapshot:save', { base64 })),
  );
  const read = ({ filePath, message }: Answer) => message ?? readFileSync(String(filePath), 'utf8');
  expect(saved.map(read)).toEqual(['A', 'B', 'Snapshot data is empty.']);
});

test('a recording sent in one piece gets a safe name', async () => {
  await startHost().ask('recording:save', { base64: 'QQ==', format: 'We Bm!', fileName: '../a.WEBM' });
  // The slash becomes a hyphen and the format is reduced to "webm". The ending .WEBM does not
  // match that because of its case, so .webm is added.
  expect(names('Whole')).toEqual(['..-a.WEBM.webm']);
});

test.each([
  ['snapshot:reveal', 'Snapshots/a.PNG', true],
  ['snapshot:reveal', 'Snapshots/../Snapshots.png', false],
  ['snapshot:reveal', 'Snapshots/a.sh', false],
  ['clip:reveal', 'Clips/a.webm', true],
  ['clip:reveal', 'Videos/a.mp4', false],
  ['recording:reveal', 'a.part.mp4', true],
  ['recording:reveal', 'Videos/a.txt', false],
])('%s of %s: %s', async (channel, path, isShown) => {
  const host = startHost();
  // Asked before the file exists, so even a permitted path has to be refused. Afterwards the
  // folder and the ending decide: the path with ".." leads out of Snapshots, and clips are shown
  // only from their own folders, while recordings may lie anywhere.
  expect((await host.ask(channel, { filePath: `${home}/${path}` })).ok).toBe(false);
  put(path);
  expect((await host.ask(channel, { filePath: `${home}/${path}` })).ok).toBe(isShown);
  expect(host.desktop.shown).toEqual(isShown ? [basename(path)] : []);
});

test.each([
  ['a.mp4', 'a.part.mp4'],
  ['a.part.mp4', 'a.mp4'],
])('a notice that names %s shows %s, if that is its name by now', async (told, now) => {
  const host = startHost();
  put(now);
  expect(await host.ask('recording:reveal', { filePath: `${home}/${told}` })).toMatchObject({ ok: true });
  expect(host.desktop.shown).toEqual([now]);
});

test('the recording folder stays when the next choice is cancelled or not writable', async () => {
  const host = startHost();
  host.desktop.chosen = join(home, 'Shows');
  await host.ask('recording:choose-folder');
  host.desktop.chosen = undefined;
  expect(await host.ask('recording:choose-folder')).toMatchObject({ ok: false, canceled: true });
  // The parent of this path is a file, so the folder can neither exist nor be made.
  host.desktop.chosen = join(put('a file'), 'Shows');
  expect(await host.ask('recording:choose-folder')).toEqual({
    ok: false,
    message: `${host.desktop.chosen} is not available. Choose another folder for recordings.`,
  });
  expect(await host.ask('recording:get-storage')).toMatchObject({ ok: true, folder: join(home, 'Shows') });
});
