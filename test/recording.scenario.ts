/*
 * Records through the Studio and judges the result by the files on disk, using their names,
 * streams and length. A running recording is a .part file; once finished, it has the same name
 * without that ending. Most scenarios get the path of the part from a helper, disturb something
 * such as a process, the folder or the disk, and then wait until that path has turned into a
 * complete film. The last scenario checks a snapshot instead.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, endVero, goVero } from './harness/broadcast';
import { test } from './harness/enter';
import { answerFileDialogs } from './harness/fileDialogs';
import { runtimeOf, take } from './harness/program';
import {
  chooseInSceneMenu,
  filesIn,
  probeFilm,
  readFileNotice,
  recButton,
  recorded,
  recordingFolder,
  startRecording,
} from './harness/recording';
import { type SignedInStudio, SMALL_PICTURE, signIn, signOut, startSignedIn } from './harness/signedIn';
import { addPicture, deleteSource, paintPicture } from './harness/sources';
import { type Computer, eventually, PAGES } from './harness/studio';

const FINISHED = ['h264 1920x1080', 'aac 48000 Hz, 2 channels'];

/**
 * Waits for the part to disappear, then probes the finished name. The streams are compared as a
 * whole list, so a missing sound track or an additional stream fails. Only the first ".part" in
 * the path is replaced, so no folder above the file may contain it.
 */
const expectFinished = async (part: string) => {
  await eventually(() => !existsSync(part));
  const film = probeFilm(part.replace('.part', ''));
  expect(film).toMatchObject({ start: 0, streams: FINISHED, tags: { title: 'VarNelo Vero recording' } });
  expect(film.seconds).toBeGreaterThan(1.9);
};

/** Starts a recording, and returns its part file. */
const record = async (page: Page, computer: Computer): Promise<string> => {
  await startRecording(page);
  return recorded(recordingFolder(computer), 2);
};

/**
 * Takes the service and the account of the first start, because the same user has to sign in again
 * after the restart.
 */
const startAgain = async (computer: Computer, { service, account }: SignedInStudio) => {
  const studio = computer.start({ env: service.studioEnvironment });
  const page = await studio.page();
  await signIn(page, account);
  return { studio, page };
};

test('after a crash of the host or of the page, the Studio finishes the recording, and after one of the page it starts the next', async ({
  computer,
}) => {
  const first = await startSignedIn(computer);
  const killed = await record(first.page, computer);
  first.studio.host.kill('SIGKILL');
  // Only the host was killed. Its other processes must be gone too before the next start.
  await eventually(() => computer.processes().length === 0);

  const { studio, page } = await startAgain(computer, first);
  const notice = await readFileNotice(page, 'Interrupted recording');
  expect(notice.text).toContain('An interrupted recording has been finished.');
  expect(notice.file).toBe(killed.replace('.part', ''));
  await expectFinished(killed);

  const crashed = await record(page, computer);
  // Hits the page processes and leaves the host running, so the same studio object can hand out
  // the new page.
  computer.signal(PAGES);
  const next = await studio.page();
  // The unfinished part is still in the folder. It is passed along so that the new recording is
  // found instead.
  const goneOn = await recorded(recordingFolder(computer), 2, crashed);
  // Finishing the other one would disturb this recording.
  expect(existsSync(crashed)).toBe(true);
  await recButton(next).click();
  await expectFinished(goneOn);
  await expectFinished(crashed);
  await readFileNotice(next, 'Interrupted recording');
  // One file each for the killed host, the crashed page and the recording that followed.
  expect(filesIn(recordingFolder(computer))).toHaveLength(3);
});

test("a recording outlives the browser's network process, and the folder that it is written to", async ({ enter }) => {
  const { page, computer } = await enter();
  const part = await record(page, computer);
  computer.signal(/network\.mojom/);
  // Probes the part while it is still being written: its length can only pass five seconds if
  // recording goes on.
  await eventually(() => probeFilm(part).seconds > 5);
  // Asks the window to close, as a user would. "Cancel" turns that down, and the recording must
  // survive the question.
  computer.display.run('wmctrl', '-c', 'VarNelo');
  await page.getByRole('button', { name: 'Cancel' }).click();

  const folder = recordingFolder(computer);
  // On Linux an open file stays writable when its folder is renamed, but its old path no longer
  // leads to it.
  renameSync(folder, `${folder} of today`);
  await page.getByText('Saved to:').waitFor();
  const { file } = await readFileNotice(page, 'Recording goes on in a new file');
  expect(probeFilm(file)).toMatchObject({ start: 0, streams: FINISHED });
  expect(probeFilm(file).seconds).toBeGreaterThan(5);
  // The new file is looked for under the original folder name, which must therefore exist again.
  const rest = await recorded(folder, 2);
  await recButton(page).click();
  await expectFinished(rest);
});

test('signing out and quitting save the recording', { tags: ['main'] }, async ({ computer }) => {
  const first = await startSignedIn(computer);
  const { page, studio, account } = first;
  const signedOut = await record(page, computer);
  // Nobody stops the recording here; signing out has to finish it.
  await signOut(page);
  await expectFinished(signedOut);

  await signIn(page, account);
  const quit = await record(page, computer);
  computer.display.run('wmctrl', '-c', 'VarNelo');
  await page.getByRole('button', { name: 'Exit Studio' }).click();
  // Exit code 0 means that the Studio ended by itself and was not killed.
  expect(await studio.ended).toBe(0);
  // A slow computer finishes it at the next start.
  if (existsSync(quit)) await startAgain(computer, first);
  await expectFinished(quit);
});

test('eight lessons, with and without GO VERO, have a file each, although the recording is never stopped between them', async ({
  enter,
}) => {
  const { page, computer } = await enter({ production: SMALL_PICTURE });
  const school = await addRtmpServer(page, computer, 'School');
  const folder = recordingFolder(computer);
  // The server has to listen before the broadcast starts, and the broadcast ends only after the
  // lesson has been checked.
  const listened = async (lesson: () => Promise<unknown>) => {
    await school.listen();
    await goVero(page);
    await lesson();
    await endVero(page);
  };
  const runtime = await runtimeOf(page);
  /** The files of earlier lessons may still be unfinished. */
  const isRecorded = (lesson: number) =>
    eventually(async () => {
      // A file changes its ending while it is being finished. Without the endings, "a.part" and
      // "a.finalizing" both count as "a", so the size of the set is the number of recordings begun
      // so far.
      const names = new Set(filesIn(folder).map((file) => file.replace(/\.(part|finalizing)/, '')));
      const startedAt = await runtime.evaluate(({ store }) => store.getState().recordingStartedAt);
      // A start time of null means that nothing is being recorded. Three seconds make sure that
      // the lesson's file has some length.
      return names.size === lesson && startedAt !== null && Date.now() - startedAt > 3000;
    });
  await chooseInSceneMenu(page, 'Recording');
  await page.getByLabel('Record with Go Vero').check();
  await page.keyboard.press('Escape');
  // Only GO VERO and its end separate these four lessons, so each broadcast must begin a file of
  // its own.
  for (let lesson = 1; lesson <= 4; lesson += 1) await listened(() => isRecorded(lesson));
  await recButton(page).click();

  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  const dock = page.getByRole('region', { name: 'Webinar controls' });
  // Nothing would begin by itself here.
  await dock.getByRole('button', { name: 'Record', exact: true }).click();
  // Counting goes on from the four files already there: the first webinar expects five names.
  for (let lesson = 5; lesson <= 8; lesson += 1) {
    await page.getByRole('button', { name: 'Copy invite link' }).click();
    await page.getByRole('button', { name: 'No, create now' }).click();
    await page.getByText('Webinar open').waitFor();
    await isRecorded(lesson);
    // The same lesson, for people outside.
    if (lesson === 6) await listened(async () => {});
    // Ends only the webinar and leaves recording switched on. Waiting for "Rehearsal" keeps the
    // next invitation from coming too early.
    await dock.getByRole('button', { name: 'End webinar' }).click();
    await page.getByRole('button', { name: 'Yes, end webinar' }).click();
    await page.getByText('Rehearsal', { exact: true }).waitFor();
  }
  await dock.getByRole('button', { name: /Recording$/ }).click();
  await eventually(() => filesIn(folder).every((file) => !/part|finalizing/.test(file)));
  // Eight files also mean that neither the rehearsals in between nor the broadcast within lesson 6
  // got one of their own. The check is needed after the wait, which an empty folder would pass as
  // well.
  expect(filesIn(folder)).toHaveLength(8);
  for (const file of filesIn(folder)) expect(probeFilm(file).seconds).toBeGreaterThan(1.9);
});

/** The Studio with "Recording" open, whose folder is changed by its own button. */
const startWithFolders = async (computer: Computer) => {
  const dialogs = answerFileDialogs(computer);
  const signedIn = await startSignedIn(computer, { env: dialogs.env });
  const { page } = signedIn;
  const surface = page.getByRole('dialog', { name: 'Recording' });
  // The answer is set before the click, so it is ready when the file dialog is opened.
  const change = async (folder: string) => {
    dialogs.choose(folder);
    await surface.getByRole('button', { name: 'Change' }).click();
  };
  await chooseInSceneMenu(page, 'Recording');
  return {
    ...signedIn,
    surface,
    refuse: async (folder: string) => {
      await change(folder);
      return (await readFileNotice(page, 'Recording folder not changed', 'Got it')).text;
    },
    record: async (folder: string) => {
      await change(folder);
      // The recording may start only after the surface shows the new folder and its free space;
      // otherwise it could still go to the previous one.
      await surface.getByText(folder).waitFor();
      await surface.getByText(/GB free/).waitFor();
      await surface.getByRole('button', { name: 'Start recording' }).click();
      return recorded(folder, 2);
    },
  };
};

test('a read-only folder is refused; if a file cannot grow, the recording continues in another one', async ({
  computer,
}) => {
  const { page, studio, refuse, record, surface } = await startWithFolders(computer);
  // /dev/null is not a directory, so no folder can exist below it, not even for root.
  expect(await refuse('/dev/null/shows')).toContain('/dev/null/shows is not available.');

  const folder = join(computer.home, 'Shows');
  const part = await record(folder);
  // The colon after the number sets the soft limit alone. The hard limit stays as it was, which is
  // what allows the soft one to be raised again later.
  const limitFiles = (bytes: number | 'unlimited') =>
    execFileSync('prlimit', [`--pid=${studio.host.pid}`, `--fsize=${bytes}:`]);
  // Leaves the part room for 100 more bytes, so one of the next writes must fail.
  limitFiles(statSync(part).size + 100);
  const next = part.replace('.part', '-1.part');
  await eventually(() => existsSync(next), Boolean, 10_000);
  // The limit applies to each file that the host writes. Left in place, it would stop the second
  // file at the same size.
  limitFiles('unlimited');
  // If the first file stopped at 1 MB, the second must grow beyond 2 MB, which it could not do
  // under the old limit.
  await eventually(() => statSync(next).size > 2 * statSync(part).size, Boolean, 30_000);
  await surface.getByRole('button', { name: 'Stop and save recording' }).click();
  const { text } = await readFileNotice(page, 'Recording saved');
  expect(text).toContain('so the recording is in 2 files');
  for (const file of [part, next]) await expectFinished(file);
});

test('while a disk hangs, the recording goes on elsewhere; nothing is missing in the first file when it answers again', async ({
  computer,
  skip,
}) => {
  const image = join(computer.home, 'disk.img');
  const disk = join(computer.home, 'Disk');
  mkdirSync(disk);
  // The image is sparse: it has a size of 2 GB but takes up hardly any space until something is
  // written.
  execFileSync('truncate', ['-s', '2G', image]);
  try {
    execFileSync('mkfs.ext4', ['-q', image]);
    execFileSync('mount', ['-o', 'loop', image, disk], { stdio: 'pipe' });
  } catch {
    skip('Only root can mount a disk.');
  }
  try {
    const { page, record, surface } = await startWithFolders(computer);
    const part = await record(disk);
    // A frozen file system makes writes wait instead of failing, so the Studio gets no error and
    // has to notice the delay itself.
    execFileSync('fsfreeze', ['-f', disk]);
    await page.getByText('Recording goes on in a new file').waitFor();
    const { text } = await readFileNotice(page, 'Recording in another folder', 'Got it');
    expect(text).toContain('The disk is too slow for the recording.');
    await surface.getByText(recordingFolder(computer)).waitFor();

    const other = await recorded(recordingFolder(computer), 2);
    await surface.getByRole('button', { name: 'Stop and save recording' }).click();
    // The second file must be finished while the first disk still hangs, so one must not wait for
    // the other.
    await expectFinished(other);
    execFileSync('fsfreeze', ['-u', disk]);
    await expectFinished(part);
    // The film is far longer than what was recorded before the freeze, so pictures and sound from
    // the time of the hang were kept and written afterwards.
    expect(probeFilm(part.replace('.part', '')).seconds).toBeGreaterThan(20);
  } finally {
    // Runs after a failure too, when the disk may still be frozen. The semicolon lets the unmount
    // follow even if there is nothing left to thaw, and -l detaches a disk that is still in use.
    execFileSync('sh', ['-c', 'fsfreeze -u "$1"; umount -l "$1"', 'sh', disk], { stdio: 'pipe' });
  }
}, 150_000);

test('during a recording, the computer and its displays stay on', async ({ computer }) => {
  const programs = join(computer.home, 'programs');
  mkdirSync(programs);
  // Comes first in PATH, so this script is run under the name systemd-inhibit. Because of exec,
  // the shell becomes the sleep process, which isAwake can then find by its command.
  writeFileSync(join(programs, 'systemd-inhibit'), '#!/bin/sh\nexec sleep 1000\n', { mode: 0o755 });
  const { page } = await startSignedIn(computer, { env: { PATH: `${programs}:${process.env.PATH}` } });
  const isAwake = () => computer.processes().some(({ command }) => command.startsWith('sleep 1000'));
  expect(isAwake()).toBe(false);
  await record(page, computer);
  await eventually(isAwake);
  const lock = await page.evaluate(() => navigator.wakeLock.request('screen').then(({ type }) => type));
  expect(lock).toBe('screen');
  await recButton(page).click();
  // The process must also end with the recording, or the computer would be kept awake for longer
  // than needed.
  await eventually(() => !isAwake());
});

test('a snapshot shows the picture on air at full size, and its notice leads to it', async ({ enter }) => {
  const { page, computer, dialogs } = await enter();
  const opened = join(computer.home, 'opened');
  // Writes down the address it is called with instead of opening it. The programs folder must
  // exist already, since writeFileSync creates none.
  writeFileSync(join(computer.home, 'programs', 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`, {
    mode: 0o755,
  });

  await addPicture(page, dialogs, paintPicture(computer, 'blue.png', 'color=blue:s=1920x1080'));
  await take(page);
  // The picture is gone from the scene but still on air, so a blue snapshot proves that it was
  // taken from the program.
  await deleteSource(page, 'blue.png');
  await chooseInSceneMenu(page, 'Save snapshot');
  await page.getByText('Snapshot saved').waitFor();
  await take(page);
  const { file } = await readFileNotice(page, 'Snapshot saved', 'Open folder');

  expect(probeFilm(file).streams).toEqual(['png 1920x1080']);
  // Cuts out the single pixel at 600, 400 and prints it as three raw bytes: red, green and blue.
  const inPicture = ['-v', 'error', '-i', file, '-vf', 'crop=1:1:600:400', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
  // Rounding allows for small colour errors: 2, 0, 250 becomes 0, 0, 1.
  expect([...execFileSync('ffmpeg', inPicture)].map((part) => Math.round(part / 255))).toEqual([0, 0, 1]);
  // The shell creates the file before printf fills it, so the content is compared again until it
  // is complete.
  await eventually(() => existsSync(opened) && readFileSync(opened, 'utf8') === pathToFileURL(dirname(file)).href);
  // The notice has closed. The next press of the space bar must not be another TAKE.
  expect(await page.evaluate(() => document.activeElement?.textContent)).not.toBe('Take');
});
