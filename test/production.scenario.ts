/*
 * Changes or damages a saved production, ends the Studio, and checks what the next start brings
 * back. What is saved is looked at in two places: the page's localStorage, and the files that the
 * host keeps in the profile. Some tests wait for those files before they break something, others
 * end the Studio right after an edit and so also test the saving at the end. A new Studio is
 * started only when the old one has ended, because both use the same profile.
 */
import { readdirSync, readFileSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from './harness/enter';
import { signIn, signOut } from './harness/signedIn';
import { addPicture, addText, chooseForSource, paintPicture, sourceNames, sourceRow } from './harness/sources';
import { BROWSER, type Computer, eventually } from './harness/studio';

/**
 * Waits for the sign-in form, so that callers touch the storage only after signing out is
 * complete.
 */
const leave = async (page: Page) => {
  await signOut(page);
  await page.getByLabel('Email').waitFor();
};
/** Replaces the saved production. Nobody is signed in, so the Studio that has ended does not overwrite it. */
const replaceWorkspace = (page: Page, text: string) =>
  page.evaluate((given) => {
    // Finds the record by a part of its name and passes over the similar one. It needs a
    // production that was saved before: without such a key nothing is written.
    const key = Object.keys(localStorage).find(
      (name) => name.includes('studio-workspace') && !name.includes('varbinar'),
    );
    if (key) localStorage.setItem(key, given);
  }, text);
const keptFileNames = ({ profile }: Computer) => {
  const folder = join(profile, 'Page storage');
  // A file that is being written counts only once it has its name: a kill before that loses it.
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(
    (entry) => entry.isFile() && !entry.name.endsWith('.tmp'),
  );
  // In a recursive listing the name is only the last part of the path, so the folder has to be put
  // in front again.
  return files.map(({ parentPath, name }) => join(parentPath, name));
};
/** The copies that the host keeps of what the page has saved. */
const keptFiles = (computer: Computer) => keptFileNames(computer).map((name) => readFileSync(name, 'utf8'));

/**
 * Finds the button only while it shows the given scene, so waiting for it is also the check of
 * which scene is active.
 */
const sceneMenu = (page: Page, shown: string) =>
  page.getByRole('button', { name: 'Select production scene' }).filter({ hasText: shown });

test('the last scene is still there after a restart, and unreadable data is kept aside', async ({ enter }) => {
  const { studio, page, account, computer } = await enter();
  await leave(page);
  const scenes = ['Intro', 'Talk'].map((name) => ({ id: name, name, composition: {} }));
  // Starts on "Intro". The test then changes to "Talk", so finding "Talk" after the restart proves
  // that the change was saved, and not merely this text.
  await replaceWorkspace(page, JSON.stringify({ scenes, activeScene: 'Intro' }));
  await signIn(page, account);
  await sceneMenu(page, 'Intro').click();
  await page.getByRole('menuitemradio', { name: 'Talk' }).click();
  // SIGTERM can be handled by the process. Nothing waits for a save before it, so the choice of
  // the scene has to outlast an orderly end.
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start().page();
  await sceneMenu(again, 'Talk').waitFor();
  await leave(again);
  // The text breaks off in the middle, so it cannot be parsed as JSON.
  await replaceWorkspace(again, '{"scenes": [');
  await signIn(again, account);
  await again.getByText('Your last production could not be opened').waitFor();
  await sceneMenu(again, 'Main').waitFor();
  // Kept outside of the page's storage, where it would take the room of the next production.
  await expect.poll(() => keptFiles(computer).some((text) => text.endsWith('\n{"scenes": ['))).toBe(true);
  // On a list, toContain compares whole values, so this looks for a record that is exactly the
  // broken text.
  expect(await again.evaluate(() => Object.values(localStorage))).not.toContain('{"scenes": [');
});

test('the production survives a browser crash, a full disk, and a browser that has lost its storage', async ({
  enter,
}) => {
  const { studio, page, computer } = await enter();
  // Returns a function, so that each new try reads the files again.
  const isKept = (words: string) => () => keptFiles(computer).some((text) => text.includes(words));
  await addText(page, 'First words', 'First');
  // The crash may come only after the words are in a file, or their loss would prove nothing.
  await eventually(isKept('First words'));
  computer.signal(BROWSER);
  await eventually(() => computer.log().includes('(attempt 1 of 3)'));
  const next = await studio.page();
  await sourceRow(next, 'First').waitFor();

  const [production = ''] = keptFileNames(computer).filter(
    (name) => name.includes('studio-workspace') && !name.includes('varbinar'),
  );
  // Every write to /dev/full fails for lack of space. The link stands under the temporary name
  // with the host's process id, so saving meets a full disk while the real one has room.
  symlinkSync('/dev/full', `${production}.${studio.host.pid}.tmp`);
  // The notice may already be there, because a Studio that has just started saves by itself.
  await next.getByRole('button', { name: 'Add scene' }).first().dispatchEvent('click');
  const notice = next.getByRole('alertdialog', { name: 'The production cannot be saved' });
  await notice.getByText('The disk is full.').waitFor();
  // There is room again, and nobody has changed anything since.
  await eventually(isKept('"name":"Scene'));
  await notice.waitFor({ state: 'detached' });
  // SIGKILL cannot be handled, so nothing more is saved here. Only what is already in the files
  // can come back.
  studio.host.kill('SIGKILL');
  await studio.ended;
  // Removed after the end, when the browser no longer uses it. The next start has only the host's
  // files to go by.
  rmSync(join(computer.profile, 'Browser', 'Default', 'Local Storage'), { recursive: true });

  const last = await computer.start().page();
  // Index 1 is the scene that was added while the disk was full. Going back to index 0 then loads
  // the first scene with its text.
  await openScene(last, 1);
  await openScene(last, 0);
  await sourceRow(last, 'First').waitFor();
});

/** Names, order and places of the layers, and whether the pictures among them can be seen. */
const canvasOf = async (page: Page) => ({
  names: await sourceNames(page),
  layers: await page.locator('.broadcast-canvas').evaluate((canvas) => {
    const frame = canvas.getBoundingClientRect();
    return [...canvas.querySelectorAll('[data-layer]')].map((layer) => {
      const { x, y, width, height } = layer.getBoundingClientRect();
      // Places are measured from the canvas and scaled to a canvas 200 wide, so the size of the
      // window does not matter: 400 pixels on a canvas of 800 become 100. Heights use the same
      // scale. Rounding hides tiny differences in layout.
      const box = [x - frame.x, y - frame.y, width, height].map((length) => Math.round((length / frame.width) * 200));
      // Undefined for a layer without a picture, and 0 for a picture that has not loaded.
      return { box, pictureWidth: layer.querySelector('img')?.naturalWidth };
    });
  }),
});
const openScene = (page: Page, index: number) =>
  page.getByRole('list', { name: 'Rundown' }).locator('.row__text').nth(index).click();

test('ten scenes come back after a restart, each with its layers, and a large picture with them', {
  tags: ['main'],
}, async ({ enter }) => {
  const { studio, page, computer, dialogs } = await enter();
  // Noise cannot be compressed, so this is more than all the room that the page has for its records.
  const large = paintPicture(computer, 'large.png', 'color=gray:s=1920x1080,format=rgb24,noise=alls=100');
  expect(statSync(large).size).toBeGreaterThan(4_000_000);
  await addPicture(page, dialogs, large);
  await chooseForSource(page, 'large.png', 'Duplicate');
  const pictureWidths = async () => (await canvasOf(page)).layers.map(({ pictureWidth }) => pictureWidth);
  // Both the original and its copy have to be loaded before the first canvas is recorded.
  await expect.poll(pictureWidths).toEqual([1920, 1920]);
  const canvases = [];
  for (let scene = 0; scene < 10; scene += 1) {
    // The first scene exists already, so only nine are added.
    if (scene > 0) await page.getByRole('button', { name: 'Add scene' }).first().click();
    await addText(page, `Words of scene ${scene}`, `Title ${scene}`);
    // Scenes 1, 4 and 7 get a copy that is moved to the front, so that the order of layers is
    // tested as well.
    if (scene % 3 === 1) await chooseForSource(page, `Title ${scene}`, 'Duplicate');
    if (scene % 3 === 1) await chooseForSource(page, `Title ${scene}`, 'Bring to front');
    canvases.push(await canvasOf(page));
  }
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start().page();
  await sceneMenu(again, 'Scene 9').waitFor();
  for (const [scene, canvas] of canvases.entries()) {
    await openScene(again, scene);
    // Polled, because the pictures of a scene may load after it has been opened.
    await expect.poll(() => canvasOf(again)).toEqual(canvas);
  }
});

test('embedded pictures that are too large to be saved cause a warning, and everything else is saved', async ({
  enter,
}) => {
  const { page, account, computer } = await enter();
  await leave(page);
  const file = paintPicture(computer, 'noise.png', 'color=gray:s=1360x765,format=rgb24,noise=alls=100');
  const url = `data:image/png;base64,${readFileSync(file, 'base64')}`;
  // Makes sure that the noise came out large enough. With a smaller picture the warning below
  // would not be a fair expectation.
  expect(url.length).toBeGreaterThan(4_000_000);
  await replaceWorkspace(
    page,
    JSON.stringify({ imageLayers: [{ id: 'noise', name: 'Noise', url, x: 0, y: 0, w: 320, h: 180 }] }),
  );
  await signIn(page, account);
  // Any change saves the production. Fitting the picture to its box is one.
  const warning = page.getByRole('alertdialog', { name: 'Some pictures are too large to be kept' });
  await warning.getByRole('button', { name: 'Got it' }).click();
  await addText(page, 'Words', 'Title');
  await leave(page);
  await signIn(page, account);
  // The layer itself is kept, in its place in the list. Only its picture is gone.
  await sourceRow(page, 'Noise').getByText('file missing').waitFor();
  expect(await sourceNames(page)).toEqual(['Title', 'Noise']);
});
