import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { answerFileDialogs } from './harness/fileDialogs';
import { take } from './harness/program';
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
import { type SignedInStudio, signIn, startSignedIn } from './harness/signedIn';
import { addPicture, deleteSource, paintPicture } from './harness/sources';
import { type Computer, eventually, PAGES, test } from './harness/studio';

const FINISHED = ['h264 1920x1080', 'aac 48000 Hz, 2 channels'];

const expectFinished = async (part: string) => {
  await eventually(() => !existsSync(part));
  const film = probeFilm(part.replace('.part', ''));
  expect(film).toMatchObject({ start: 0, streams: FINISHED, tags: { title: 'VarNelo Vero recording' } });
  expect(film.seconds).toBeGreaterThan(1.9);
};

/** Gives the part file of a recording that runs. */
const record = async (page: Page, computer: Computer): Promise<string> => {
  await startRecording(page);
  return recorded(recordingFolder(computer), 2);
};

const startAgain = async (computer: Computer, { service, account }: SignedInStudio) => {
  const studio = computer.start({ env: service.studioEnvironment });
  const page = await studio.page();
  await signIn(page, account);
  return { studio, page };
};

test('after a crash of the host or of the page, the Studio finishes the recording and says so', async ({
  computer,
}) => {
  const first = await startSignedIn(computer);
  const killed = await record(first.page, computer);
  first.studio.host.kill('SIGKILL');
  await eventually(() => computer.processes().length === 0);

  const { studio, page } = await startAgain(computer, first);
  const notice = await readFileNotice(page, 'Recording saved');
  expect(notice.text).toContain('An interrupted recording has been finished.');
  expect(notice.file).toBe(killed.replace('.part', ''));
  await expectFinished(killed);

  const crashed = await record(page, computer);
  computer.signal(PAGES);
  await expectFinished(crashed);
  await readFileNotice(await studio.page(), 'Recording saved');
  expect(filesIn(recordingFolder(computer))).toHaveLength(2);
});

test("a recording outlives the browser's network process, and the folder that it is written to", async ({
  computer,
}) => {
  const { page } = await startSignedIn(computer);
  const part = await record(page, computer);
  computer.signal(/network\.mojom/);
  await eventually(() => probeFilm(part).seconds > 5);
  computer.display.run('wmctrl', '-c', 'VarNelo');
  await page.getByRole('button', { name: 'Cancel' }).click();

  const folder = recordingFolder(computer);
  renameSync(folder, `${folder} of today`);
  const { text, file } = await readFileNotice(page, 'Recording saved');
  expect(text).toContain(`The recording has disappeared from ${folder}.`);
  expect(probeFilm(file)).toMatchObject({ start: 0, streams: FINISHED });
  expect(probeFilm(file).seconds).toBeGreaterThan(5);
});

test('signing out and quitting save the recording', async ({ computer }) => {
  const first = await startSignedIn(computer);
  const { page, studio, account } = first;
  const signedOut = await record(page, computer);
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expectFinished(signedOut);

  await signIn(page, account);
  const quit = await record(page, computer);
  computer.display.run('wmctrl', '-c', 'VarNelo');
  await page.getByRole('button', { name: 'Exit Studio' }).click();
  expect(await studio.ended).toBe(0);
  // A slow computer leaves it to the next start.
  if (existsSync(quit)) await startAgain(computer, first);
  await expectFinished(quit);
});

test('a folder that takes no file refuses the start; one that takes no more stops the recording and keeps it', async ({
  computer,
}) => {
  const dialogs = answerFileDialogs(computer);
  const { page, studio } = await startSignedIn(computer, { env: dialogs.env });
  const surface = page.getByRole('dialog', { name: 'Recording' });
  const changeFolder = async (folder: string) => {
    dialogs.choose(folder);
    await surface.getByRole('button', { name: 'Change' }).click();
    await surface.getByText(folder).waitFor();
  };

  await chooseInSceneMenu(page, 'Recording');
  await changeFolder('/dev/null/shows');
  await surface.getByRole('button', { name: 'Start recording' }).click();
  expect((await readFileNotice(page, 'Recording could not start', 'OK')).text).toContain('/dev/null/shows');

  const folder = join(computer.home, 'Shows');
  await changeFolder(folder);
  await surface.getByText(/GB free/).waitFor();
  await surface.getByRole('button', { name: 'Start recording' }).click();
  const part = await recorded(folder, 2);
  execFileSync('prlimit', [`--pid=${studio.host.pid}`, `--fsize=${statSync(part).size + 100}`]);
  expect((await readFileNotice(page, 'Recording could not be saved')).file).toBe(part);
  expect(await recButton(page).getAttribute('aria-label')).toBe('Start local recording');
  expect(probeFilm(part).seconds).toBeGreaterThan(1.9);
});

test('a snapshot is what is on air, at full size, and its notice leads to it', async ({ computer }) => {
  const dialogs = answerFileDialogs(computer);
  const opened = join(computer.home, 'opened');
  writeFileSync(join(computer.home, 'programs', 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`, {
    mode: 0o755,
  });
  const { page } = await startSignedIn(computer, { env: dialogs.env });

  await addPicture(page, dialogs, paintPicture(computer, 'blue.png', 'color=blue:s=1920x1080'));
  await take(page);
  await deleteSource(page, 'blue.png');
  await chooseInSceneMenu(page, 'Save snapshot');
  const { file } = await readFileNotice(page, 'Snapshot saved', 'Open folder');

  expect(probeFilm(file).streams).toEqual(['png 1920x1080']);
  const inPicture = ['-v', 'error', '-i', file, '-vf', 'crop=1:1:600:400', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
  expect([...execFileSync('ffmpeg', inPicture)].map((part) => Math.round(part / 255))).toEqual([0, 0, 1]);
  await eventually(() => existsSync(opened) && readFileSync(opened, 'utf8') === pathToFileURL(dirname(file)).href);
});
