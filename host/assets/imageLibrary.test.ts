/*
 * Tests the image library on real files in a temporary folder that is made anew for each test.
 * Pictures are copied into `Assets`, while the list of their names lives in a separate data
 * folder, and much of what is checked follows from that split: a picture can be unlisted and still
 * readable. Two tests go further, one to the later removal of unlisted files and one through the
 * bridge handlers that the page calls. Most pictures are just filler bytes with a picture's
 * extension.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createHostLog } from '../hostLog/hostLog';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { png } from '../testing/pictures.fixture';
import { createDeletedImages } from './deletedImages';
import { createImageLibrary } from './imageLibrary';
import { registerStudioAssetHandlers } from './registerStudioAssetHandlers';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-images-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Libraries made here share `Assets`, and another `data` name acts as a new installation with an
 * empty list. The clock moves by 1 ms per call, so copies made by one library get different names.
 * It starts again for each library.
 */
const libraryIn = (data = 'data') => {
  let nowMs = 1_700_000_000_000;
  return createImageLibrary({
    assetsDir: () => join(folder, 'Assets'),
    libraryFile: () => join(folder, data, 'image-library.json'),
    now: () => nowMs++,
  });
};
/**
 * The filler is the letter A, so three bytes become "QUFB" in base64. Files of equal size have
 * equal contents.
 */
const fileWith = (name: string, bytes: number): string => {
  writeFileSync(join(folder, name), Buffer.alloc(bytes, 'A'));
  return join(folder, name);
};

test('a chosen picture is copied, listed by its name, read and deleted', async () => {
  const library = libraryIn();
  const picked = fileWith('My logo (2).JPG', 3);
  const chosen = await library.add(picked);
  expect(chosen).toMatchObject({ fileName: 'My logo (2).JPG' });
  // With the chosen file gone, the results below can come only from the copy.
  rmSync(picked);

  const [listed, ...others] = await library.list();
  expect(others).toEqual([]);
  // The time prefix is stripped for display, and each run of other characters becomes one dash: "
  // (" and ")" give "My-logo-2-". The extension keeps its capitals, yet still counts as JPEG.
  expect(listed).toMatchObject({ name: 'My-logo-2-.JPG', filePath: chosen.filePath, bytes: 3 });
  const kept = { fileName: 'My-logo-2-.JPG', base64: 'data:image/jpeg;base64,QUFB' };
  expect(await library.read(chosen.filePath)).toEqual(kept);
  await library.remove(chosen.filePath);
  expect(await library.list()).toEqual([]);
  // Removal only takes the name off the list. Reading does not consult the list, so saved
  // productions keep their picture.
  expect(await library.read(chosen.filePath)).toEqual(kept);
});

// The long name has 120 letters of two bytes each, 240 bytes in all. Whole letters are cut until
// 200 bytes remain, which leaves 100.
test.each([
  ['Καλημέρα 1.png', 'Καλημέρα-1.png'],
  ['おはよう.png', 'おはよう.png'],
  [`${'я'.repeat(120)}.png`, `${'я'.repeat(100)}.png`],
])('the picture %s is listed as %s, even from a truncated list', async (name, shown) => {
  const library = libraryIn();
  await library.add(fileWith(name, 3));
  const list = join(folder, 'data', 'image-library.json');
  // Cuts off everything after the last name's closing quote. The text is no longer valid JSON, so
  // the names are searched for by their pattern instead.
  writeFileSync(list, readFileSync(list, 'utf8').slice(0, -6));
  expect(await library.list()).toMatchObject([{ name: shown }]);
});

test('the file of a deleted picture is removed when no production or list mentions it any more', async () => {
  // The list goes into `Library`, one of the folders that the sweep searches, so a name still
  // listed there would protect its file.
  const library = libraryIn('Library');
  const pictures: { filePath: string }[] = [];
  for (const name of ['shown.png', 'listed.png', 'gone.png']) pictures.push(await library.add(fileWith(name, 1)));
  // The record of deleted pictures lies outside the searched folders. Inside them it would mention
  // every picture itself, and nothing would be removed.
  const deleted = createDeletedImages({
    file: join(folder, 'deleted.json'),
    assetsDir: () => join(folder, 'Assets'),
    namedIn: [join(folder, 'Page storage'), join(folder, 'Library')],
  });
  const production = join(folder, 'Page storage', 'account-ines', 'workspace.item');
  mkdirSync(dirname(production), { recursive: true });
  writeFileSync(production, JSON.stringify({ assetPath: pictures[0]?.filePath }));
  for (const { filePath } of pictures) deleted.add(await library.remove(filePath));
  // A second list, as from another account, still names the second picture. The library's own list
  // no longer does after the removals above.
  writeFileSync(join(folder, 'Library', 'other.json'), basename(pictures[1]?.filePath ?? ''));

  const left = () => pictures.map(({ filePath }) => existsSync(filePath));
  await deleted.sweep();
  expect(left()).toEqual([true, true, false]);
  // The first sweep kept `shown.png` on its record because the production named it. With that
  // production gone, the second sweep can delete the file.
  rmSync(production);
  await deleted.sweep();
  expect(left()).toEqual([false, true, false]);
});

test('the same picture can be added twice; a new installation does not list the copies, but can read them', async () => {
  const picked = fileWith('logo.png', 1);
  const first = await libraryIn().add(picked);
  const again = libraryIn('new');
  // The new installation has no list file, which counts as an empty list, although the copy lies
  // in the shared folder.
  expect(await again.list()).toEqual([]);
  expect((await again.read(first.filePath)).fileName).toBe('logo.png');
});

test('the file of a filter is copied, but not listed as a picture', async () => {
  const library = libraryIn();
  const kept = await library.addForFilter(fileWith('Warm.cube', 3));
  expect(existsSync(kept)).toBe(true);
  // The same contents lead to the existing copy, found by size and then by digest, although the
  // clock has moved on.
  expect(await library.addForFilter(fileWith('Warm.cube', 3))).toBe(kept);
  // Exactly 8 MB is still allowed. The mask is a picture by its extension, but stays out of the
  // list because `addForFilter` writes no names.
  await library.addForFilter(fileWith('mask.png', 8 * 2 ** 20));
  expect(await library.list()).toEqual([]);
  const refusal = 'larger.png is 10MB. A LUT or a mask is kept inside the project, so it has to stay under 8MB.';
  await expect(library.addForFilter(fileWith('larger.png', 10 * 2 ** 20))).rejects.toThrow(refusal);
  await expect(library.addForFilter(fileWith('notes.txt', 3))).rejects.toThrow('Use a .cube file');
});

// The limit itself is allowed, and one byte more is refused.
test('pictures above 12 MB are refused', async () => {
  const largest = 12 * 1024 * 1024;
  await libraryIn().add(fileWith('large.png', largest));
  await expect(libraryIn().add(fileWith('larger.png', largest + 1))).rejects.toThrow('under 12MB');
});

test('a small file with a huge picture is refused', async () => {
  const picked = join(folder, 'wall.png');
  // 8000 × 5000 is exactly 40 million pixels and passes. One more column gives 40,005,000 and is
  // refused, both as a picture and for a filter.
  writeFileSync(picked, png(8000, 5000));
  expect((await libraryIn().add(picked)).fileName).toBe('wall.png');
  writeFileSync(picked, png(8001, 5000));
  await expect(libraryIn().add(picked)).rejects.toThrow('under 40 megapixels');
  await expect(libraryIn().addForFilter(picked)).rejects.toThrow('under 40 megapixels');
});

test('a file of another kind is not copied', async () => {
  await expect(libraryIn().add(fileWith('notes.txt', 10))).rejects.toThrow('Use a PNG');
  // The extension is checked before the folder is created, so a refusal leaves no trace on the
  // disk.
  expect(existsSync(join(folder, 'Assets'))).toBe(false);
});

test('nothing outside the library is read or deleted', async () => {
  const library = libraryIn();
  mkdirSync(join(folder, 'Assets-private'));
  fileWith('Assets-private/secret.png', 1);
  mkdirSync(join(folder, 'Assets'));
  fileWith('Assets/notes.txt', 1);
  // All three files exist, so each path fails for its own reason: a folder whose name merely
  // begins with "Assets", a path that leaves the folder through "..", and a file inside it that is
  // no picture.
  for (const path of ['Assets-private/secret.png', 'Assets/../Assets-private/secret.png', 'Assets/notes.txt']) {
    await expect(library.read(`${folder}/${path}`)).rejects.toThrow('unavailable');
    await expect(library.remove(`${folder}/${path}`)).rejects.toThrow('not in the Studio image library');
  }
});

test('of several chosen pictures, all that can be read are added, and the reason for each other one is clear', async () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const chooseFile = async () => undefined;
  // `chooseFiles` reads this variable at each call, so a later assignment changes what the next
  // dialog returns.
  let picked = ['gone.png'];
  const chooseFiles = async () => picked.map((name) => join(folder, name));
  const log = createHostLog({ dir: folder, redact: (line) => line });
  const studioFiles = {
    assetsDir: () => join(folder, 'Assets'),
    imageLibraryFile: () => join(folder, 'library.json'),
    trouble: () => '',
  };
  registerStudioAssetHandlers({ bridge, studioFiles, chooseFile, chooseFiles, log, profileFolder: folder });
  const choose = () => bridge.call('assets:choose-image', {}, {} as Page);
  const reason = 'The file or its folder is no longer there.';
  // With a single chosen file the message is the bare reason, without the file's name.
  expect(await choose()).toEqual({ ok: false, message: reason });
  for (const name of ['one.png', 'two.png']) fileWith(name, 10);
  picked = ['gone.png', 'one.png', 'lost.png', 'two.png'];
  // The two missing files share one reason and so one line, although a readable file stood between
  // them.
  expect(await choose()).toMatchObject({
    images: [{ fileName: 'one.png' }, { fileName: 'two.png' }],
    refused: [`gone.png, lost.png: ${reason}`],
  });
});
