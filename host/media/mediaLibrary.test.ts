/*
 * Checks the media library and its bridge handlers against real files in a temporary folder, which
 * is made before each test and deleted after it. The list lives in a JSON file below that folder,
 * so two libraries made in the same test see the same entries. A counter stands in for the clock,
 * which makes the times of use exact. The last test goes through the bridge by channel name, and
 * so covers the file dialog and refused requests as well.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { FileChoice, Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { createMediaLibrary } from './mediaLibrary';
import { registerMediaHandlers } from './registerMediaHandlers';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-media-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const libraryFile = () => join(folder, 'Library', 'media-library.json');
const libraryOf = () => {
  let nowMs = 1000;
  return createMediaLibrary({ libraryFile, now: () => nowMs++ });
};
const fileWith = (name: string, bytes: number): string => {
  writeFileSync(join(folder, name), Buffer.alloc(bytes));
  return join(folder, name);
};

test('a file is listed with its last settings', async () => {
  const library = libraryOf();
  const filePath = fileWith('Clip.mp4', 5);
  await library.remember({ filePath, settings: { startSec: 2 }, box: { x: 1 } });
  await library.remember({ filePath, kind: 'audio', crop: { w: 0.5 } });
  await library.remember({ filePath, box: { x: 3 } });
  // The third call read the clock as 1002. It gave no kind, and the kind falls back to video
  // instead of keeping the "audio" of the second call. Settings and crop, in contrast, survive
  // from the earlier calls, and only the box is replaced.
  expect(await library.list()).toEqual([
    {
      filePath,
      fileName: 'Clip.mp4',
      kind: 'video',
      sizeBytes: 5,
      usedAtMs: 1002,
      exists: true,
      settings: { startSec: 2 },
      crop: { w: 0.5 },
      box: { x: 3 },
    },
  ]);
  // File names are case-sensitive.
  await library.remember({ filePath: filePath.replace('Clip', 'clip') });
  // The second path need not exist on the disk, because missing files are remembered too.
  expect(await library.list()).toHaveLength(2);
});

test('a missing file is listed with its last size, even if a folder has its name', async () => {
  const library = libraryOf();
  const filePath = fileWith('gone.mp4', 7);
  await library.remember({ filePath });
  rmSync(filePath);
  expect(await library.list()).toMatchObject([{ exists: false, sizeBytes: 7 }]);
  // A folder also has a size on the disk. It must not be taken for the file's, so the remembered 7
  // has to stay.
  mkdirSync(filePath);
  expect(await library.list()).toMatchObject([{ exists: false, sizeBytes: 7 }]);
});

test('the library remembers the last 60 files', async () => {
  const library = libraryOf();
  // One file more than the limit, so the entry used longest ago, "/1.mp4", drops out.
  for (let number = 1; number <= 61; number += 1) await library.remember({ filePath: `/${number}.mp4` });
  const names = async () => (await library.list()).map(({ fileName }) => fileName);
  expect([(await names()).length, (await names())[0], (await names()).at(-1)]).toEqual([60, '61.mp4', '2.mp4']);
  library.forget('/61.mp4');
  expect((await names())[0]).toBe('60.mp4');
});

test('a damaged list counts as empty, and the next use replaces it', async () => {
  mkdirSync(join(folder, 'Library'));
  // Three kinds of damage: text that ends in the middle of the JSON, items that are not a list,
  // and a list whose entries are null or have an empty path.
  for (const damaged of ['{"items": [{"fileP', '{"items": {}}', '{"items": [null, {"filePath": ""}]}']) {
    writeFileSync(join(folder, 'Library', 'media-library.json'), damaged);
    expect(await libraryOf().list()).toEqual([]);
  }
  await libraryOf().remember({ filePath: '/a.mp4' });
  expect(await libraryOf().list()).toHaveLength(1);
});

test('the page can choose, find and remember files; requests without a path are refused', async () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const asked: FileChoice[] = [];
  const chooseFile = async (choice: FileChoice) => {
    // The request is recorded first, so the length is 1 during the first call. The three calls
    // then play a chosen file, a closed dialog and a dialog that fails.
    asked.push(choice);
    if (asked.length === 1) return fileWith('a.mp3', 3);
    if (asked.length === 2) return undefined;
    throw new Error('No dialog program was found.');
  };
  registerMediaHandlers({ bridge, studioFiles: { mediaLibraryFile: libraryFile }, chooseFile });
  const call = (channel: string, request?: object) => bridge.call(`media:${channel}`, request, {} as Page);

  const filePath = join(folder, 'a.mp3');
  expect(await call('choose-file', { kind: 'audio' })).toEqual({ ok: true, filePath, fileName: 'a.mp3', sizeBytes: 3 });
  expect(await call('choose-file', { kind: 'video' })).toMatchObject({ ok: false, canceled: true });
  expect(await call('choose-file')).toEqual({ ok: false, message: 'No dialog program was found.' });
  expect(asked.map(({ title, filter }) => [title, filter.extensions.includes('mp3')])).toEqual([
    ['Choose an audio file (MP3, OGG, AAC or WAV)', true],
    ['Choose a video file', false],
    ['Choose a video or audio file', true],
  ]);
  // The version depends on the time of writing, so it is taken out before the exact comparison.
  const { version, ...found } = (await call('file-exists', { filePath })) as { version: string };
  expect(found).toEqual({ ok: true, exists: true });
  // Six bytes instead of three, so the version differs even if both writes get the same
  // modification time.
  writeFileSync(filePath, 'longer');
  expect(await call('file-exists', { filePath })).not.toMatchObject({ version });
  expect(await call('file-exists', { filePath: folder })).toEqual({ ok: true, exists: false });
  // A missing request and a path that is a number are both treated as having no path.
  expect([await call('remember'), await call('forget', { filePath: 5 })]).toEqual([{ ok: false }, { ok: false }]);
});
