/*
 * Tests the checks on a chosen image file and what the picture library does with a deleted
 * picture. The refusal cases call readPicture directly with a limit of 1 MB. The library case runs
 * two libraries one after the other over the same in-memory rows, so the second finds what a
 * reloaded page would find.
 */
import { expect, test } from 'vitest';
import { png } from '../../host/testing/pictures.fixture';
import { IMAGE_TYPES, LOGO_TYPES, readPicture } from './pictureFiles';
import { createPictureLibrary, type KeptPicture } from './pictureLibrary';

const fileOf = (content: Uint8Array, name = 'logo.png', type = 'image/png') =>
  new File([new Uint8Array(content)], name, { type });

/** Keeps its rows after a reload, like the browser's database. */
const createRows = () => {
  const rows = new Map<unknown, KeptPicture>();
  return {
    get: async (key: unknown) => rows.get(key),
    all: async () => [...rows.values()],
    put: async (row: KeptPicture) => void rows.set(row.filePath, row),
    // Reads and deletes with no await in between, so two overlapping calls for one key cannot both
    // get the row.
    take: async (key: unknown) => {
      const found = rows.get(key);
      rows.delete(key);
      return found;
    },
  };
};

// The large file has 2 ** 20 + 1 = 1,048,577 bytes, one more than 1 MB. The vast picture measures
// 30,000 × 30,000 = 900 megapixels, far above the 40 that are allowed.
test.each([
  ['text', fileOf(new Uint8Array(5), 'notes.txt', 'text/plain'), IMAGE_TYPES, 'Choose a PNG, JPEG or WebP image.'],
  ['a GIF as a logo', fileOf(new Uint8Array(5), 'a.gif', 'image/gif'), LOGO_TYPES, 'Choose a PNG, JPEG or WebP image.'],
  ['an empty file', fileOf(new Uint8Array()), IMAGE_TYPES, 'The selected image is empty.'],
  ['a large file', fileOf(new Uint8Array(2 ** 20 + 1)), IMAGE_TYPES, 'Image is too large. Choose a file under 1MB.'],
  [
    'a small file with a vast picture',
    fileOf(png(30_000, 30_000)),
    IMAGE_TYPES,
    'Image is too large. Please choose one under 40 megapixels.',
  ],
])('%s is refused', async (_what, file, types, message) => {
  await expect(readPicture(file, { types, largestMegabytes: 1 })).rejects.toThrow(message);
});

test('a deleted picture stays in the scenes that show it, even after a reload, until no scene uses it', async () => {
  const rows = createRows();
  // The library receives a function that reads this variable, so an assignment switches the
  // account of a library that already exists.
  let accountId = 'ana';
  const library = createPictureLibrary(rows, () => accountId);
  const filePath = await library.add(fileOf(png(500, 300), 'Harbour Nights.png'), true);
  accountId = 'ben';
  expect(await library.list()).toEqual([]);
  accountId = 'ana';
  expect(await library.list()).toMatchObject([{ name: 'Harbour Nights.png', filePath }]);
  await library.remove(filePath);
  expect(await library.list()).toEqual([]);

  const next = createPictureLibrary(rows, () => accountId);
  await next.sweep(async () => [JSON.stringify({ imageLayers: [{ assetPath: filePath }] })]);
  await next.open();
  expect(next.addressOf(filePath)).toMatch(/^blob:/);
  // No text names the path any more, so this sweep drops the row.
  await next.sweep(async () => ['{}']);
  await expect(next.read(filePath)).rejects.toThrow('Scene image is unavailable.');
});
