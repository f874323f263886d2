/*
 * Checks that the image library keeps its own hold on a picture. The test drives the page's asset
 * functions directly, with the file dialog answered by the harness: it cancels once, picks a file,
 * deletes that file, and then loads the listed picture by its path.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { answerFileDialogs } from './harness/fileDialogs';
import { test } from './harness/studio';

/** Two pixels side by side. */
const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAAAAADRSSBWAAAAC0lEQVR4nGMQ+AAAARMBAXVbZvwAAAAASUVORK5CYII=';

test('a picture that was picked once stays in the library when its file is gone', async ({ computer }) => {
  const dialogs = answerFileDialogs(computer);
  const page = await computer.start({ env: dialogs.env }).page();
  await page.waitForFunction(() => window.varnelo?.assets);
  const choose = () => page.evaluate(() => window.varnelo?.assets?.chooseImage?.());
  // No file has been chosen for the dialog yet, so this call covers the canceled case.
  expect(await choose()).toMatchObject({ ok: false, canceled: true });

  const picked = join(computer.home, 'logo.png');
  writeFileSync(picked, Buffer.from(PICTURE, 'base64'));
  dialogs.choose(picked);
  expect(await choose()).toMatchObject({ ok: true, fileName: 'logo.png' });
  rmSync(picked);

  const size = await page.evaluate(async () => {
    const listed = await window.varnelo?.assets?.listImages?.();
    const filePath = listed?.ok ? (listed.images[0]?.filePath ?? '') : '';
    const picture = new Image();
    picture.src = `${window.varneloLocalMediaPath}${encodeURIComponent(filePath)}`;
    // Decoding rejects when the picture cannot be loaded, so the test fails here rather than at
    // the size.
    await picture.decode();
    return [picture.naturalWidth, picture.naturalHeight];
  });
  expect(size).toEqual([2, 1]);
});
