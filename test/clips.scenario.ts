/*
 * Drives a running Studio through its page and checks how media files are imported, refused, saved
 * and replaced. A test first tells `dialogs` which file to pick, then presses the button that asks
 * for one, so `dialogs.choose` must come before the press. Clips are made on the test's own
 * `computer`, and results are read from the source rows, the program picture and the saved
 * production. Saving happens in the background, so the saved state is polled with `eventually`
 * before a step relies on it.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { savedProduction } from './harness/canvas';
import { BELOW, makeClip, watchClip } from './harness/clips';
import { test } from './harness/enter';
import { take, watchProgram } from './harness/program';
import { chooseForSource, chooseSourceKind, deleteSource, sourceNames, sourceRow } from './harness/sources';
import { eventually } from './harness/studio';

/**
 * The entries stay loose records because a whole entry is compared at once, including fields that
 * this test does not know.
 */
type Saved = { mediaSources?: Record<string, unknown>[] };

const importFile = async (page: Page, kind: 'Video' | 'Audio file' = 'Video') => {
  await chooseSourceKind(page, kind);
  await page.getByRole('button', { name: /^Import / }).click();
};
const transport = (page: Page, name: string) => page.getByRole('group', { name: `${name} playback` });

test('a file is refused with a reason, or plays whatever its name is, and is still there after a restart', async ({
  enter,
}) => {
  const { studio, page, computer, dialogs } = await enter();
  // In an address, `%` starts an escape and `#` starts the fragment, so a path inserted without
  // encoding would lead to another file. The quotes, spaces and Hebrew letters test the rest of
  // the way.
  const name = '100% "live" #1 שלום.mp4';
  // `faststart` puts the index at the front of the file, so the first half still describes the
  // whole film. The case of the incomplete download depends on that.
  const film = makeClip(computer, name, { seconds: 10, size: '640x360', given: ['-movflags', 'faststart'] });

  const whole = readFileSync(film);
  // The last two rows hold the bytes of a complete MP4, so their refusal can come from the
  // extension alone.
  const refused: [file: string, content: string | Buffer, reason: RegExp][] = [
    ['text.mp4', 'A text.', /^text\.mp4 is not a format this build can play/],
    ['empty.mp4', '', /^empty\.mp4 is not a format this build can play/],
    ['download.mp4', whole.subarray(0, whole.length / 2), /^download\.mp4 is not complete/],
    ['film.mkv', whole, /^\.mkv files cannot be decoded here/],
    ['song.mp3', whole, /^\.mp3 is an audio file/],
  ];
  await chooseSourceKind(page, 'Video');
  for (const [file, content, reason] of refused) {
    writeFileSync(join(computer.home, file), content);
    dialogs.choose(join(computer.home, file));
    await page.getByRole('button', { name: 'Import video' }).click();
    const notice = page.getByRole('alertdialog', { name: 'That file cannot be used' });
    expect(await notice.locator('.dialog__text').innerText()).toMatch(reason);
    await notice.getByRole('button', { name: 'Got it' }).click();
  }
  await page.getByText('No video yet').waitFor();

  // As phones film, in HDR.
  const marks = 'log-level=none:transfer=arib-std-b67:colorprim=bt2020:colormatrix=bt2020nc';
  // Ten-bit HEVC. The transfer and colour marks are written into the stream by the encoder.
  const codecs = ['-c:v', 'libx265', '-x265-params', marks, '-pix_fmt', 'yuv420p10le'];
  // In a shell, the apostrophe would open a quotation and `$day` would expand to nothing, so the
  // suggested command works only if it quotes the name properly.
  dialogs.choose(makeClip(computer, "Ana's $day.MOV", { seconds: 1, size: '320x180', given: codecs }));
  await page.getByRole('button', { name: 'Import video' }).click();
  const notice = page.getByRole('alertdialog', { name: 'That file cannot be used' });
  const [reason, command = ''] = (await notice.locator('.dialog__text').innerText()).split('in a terminal:\n');
  expect(reason).toMatch(/^Ana's \$day\.MOV could not be decoded/);
  await notice.getByRole('button', { name: 'Got it' }).click();
  // Started in `/`, the command cannot rely on relative paths. `execFileSync` throws if the
  // command exits with an error.
  execFileSync('sh', ['-c', command], { cwd: '/', stdio: 'ignore' });
  dialogs.choose(join(computer.home, "Ana's $day converted.mp4"));
  await page.getByRole('button', { name: 'Import video' }).click();
  await page.getByText('MP4 · 320×180 · 0:01').waitFor();
  await page.getByRole('button', { name: 'Add video' }).click();
  await take(page);
  // Its grey is as bright as in the file: (90 - 16) / 219 of 255.
  const program = await watchProgram(page, { grey: BELOW });
  // 74 / 219 × 255 is about 86.2. A grey that stayed at 90 would be off by exactly 4 and would not
  // pass.
  await program.until(({ grey: [level] }) => Math.abs(level - 86) < 4);
  // Without this, the production would hold two media sources, and the wait for exactly one below
  // would not end.
  await deleteSource(page, "Ana's $day converted.mp4");
  await chooseSourceKind(page, 'Video');

  dialogs.choose(film);
  await page.getByRole('button', { name: 'Import video' }).click();
  const dialog = page.getByRole('dialog', { name: 'Add a video' });
  await dialog.getByText('MP4 · 640×360 · 0:10').waitFor();
  await dialog.getByRole('button', { name: 'Add video' }).click();
  await sourceRow(page, name).getByText('Media · Video file · 0:10 · audio').waitFor();
  // The host is ended next, so the clip must have reached the saved production first, or the
  // restart could not bring it back.
  await eventually(
    () => savedProduction<Saved>(page),
    ({ mediaSources }) => mediaSources?.length === 1,
  );
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start().page();
  await sourceRow(again, name).waitFor();
  await take(again);
  // A frame number above 15 shows that the clip runs on, not merely that its first picture
  // appeared.
  await (await watchClip(again)).until((frame) => frame > 15);
  await chooseSourceKind(again, 'Video');
  await again.getByRole('dialog', { name: 'Video library' }).getByText(name).waitFor();
});

test('a clip works again when its moved file is back, and keeps its place with another file', async ({ enter }) => {
  const { page, computer, dialogs } = await enter();
  // The files last 10 and 12 seconds, so the duration in the source row tells which of them is in
  // use.
  const film = makeClip(computer, 'film.mp4', { seconds: 10, size: '640x360' });
  dialogs.choose(film);
  await importFile(page);
  const adding = page.getByRole('dialog', { name: 'Add a video' });
  await adding.getByLabel('Name').fill('Opening');
  await adding.getByLabel('At the end of the media').selectOption({ label: 'Loop' });
  // A draft keeps its settings when its file is replaced.
  const longer = makeClip(computer, 'longer.mp4', { seconds: 12, size: '640x360' });
  dialogs.choose(longer);
  await adding.getByRole('button', { name: 'Replace…' }).click();
  await adding.getByText('longer.mp4').waitFor();
  expect(await adding.getByLabel('Name').inputValue()).toBe('Opening');
  await adding.getByRole('button', { name: 'Add video' }).click();
  await transport(page, 'Opening').getByRole('button', { name: 'Play' }).click();

  renameSync(longer, `${longer}.away`);
  await sourceRow(page, 'Opening').getByText('Media · file missing').waitFor();
  // The clip was playing when its file went away. The button reads Play again once the playback
  // has stopped.
  await transport(page, 'Opening').getByRole('button', { name: 'Play' }).waitFor();
  renameSync(`${longer}.away`, longer);
  await sourceRow(page, 'Opening').getByText('Media · Video file · 0:12 · audio').waitFor();
  // The snapshot has to wait for `missing` to be false. Taken earlier, it could hold the state
  // without the file and spoil the comparison below.
  const before = await eventually(
    () => savedProduction<Saved>(page).then(({ mediaSources }) => mediaSources?.[0]),
    (saved) => saved?.missing === false,
  );

  const other = join(computer.home, 'other.mp4');
  copyFileSync(film, other);
  dialogs.choose(other);
  await chooseForSource(page, 'Opening', 'Replace media file');
  await sourceRow(page, 'Opening').getByText('Media · Video file · 0:10 · audio').waitFor();
  const after = await eventually(
    () => savedProduction<Saved>(page).then(({ mediaSources }) => mediaSources?.[0]),
    (saved) => saved?.filePath === other,
  );
  // Whatever else was saved, such as the name and the loop setting, must be equal to the snapshot.
  // The metadata may differ but must exist, and the position starts again at 0.
  expect(after).toEqual({ ...before, filePath: other, metadata: expect.anything(), positionSec: 0 });
  expect(await sourceNames(page)).toEqual(['Opening']);
});
