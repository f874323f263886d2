/*
 * Connects the page's requests for images, filter files and a logo to a picture library in the
 * browser's database. A chosen file is checked before it is added, and refused turns errors into
 * answers with a message. At registration the library is opened first. The cleanup of deleted
 * pictures then goes on in the background, while the caller already has addressOf.
 */
import type { Failure, Result } from '../../bridge/declaration';
import type { AddedImages, FilterFileKind } from '../../bridge/media/images';
import { messageOf } from '../../bridge/reading';
import { addImages } from '../../host/assets/addImages';
import type { Shared } from '../../host/shared';
import { chooseFile, chooseFiles } from '../chooseFile';
import { createTable } from '../database';
import { openStorage } from '../pageStorage';
import { chooseLogo } from './chooseLogo';
import { checkSize, dataAddressOf, IMAGE_TYPES, readPicture } from './pictureFiles';
import { createPictureLibrary, type KeptPicture, type PictureLibrary } from './pictureLibrary';

const COLOR_TABLE = '.cube';
const FILTER_FILES: Record<FilterFileKind, string> = { lut: `${COLOR_TABLE},image/png`, image: IMAGE_TYPES };
const LARGEST_IMAGE_MB = 12;
const LARGEST_FILTER_FILE_MB = 8;

const NOTHING_CHOSEN: Failure = { ok: false, canceled: true, message: '' };
const PAGES_WITH_PICTURES = 'varnelo-studio-pictures';

/**
 * Takes the fallback text first and the error second, so that refused('…') can be handed straight
 * to a catch.
 */
const refused =
  (otherwise: string) =>
  (error: unknown): Omit<Failure, 'code'> => {
    const isFull = error instanceof DOMException && error.name === 'QuotaExceededError';
    return { ok: false, message: isFull ? 'The browser has no more room for images.' : messageOf(error, otherwise) };
  };

/** All texts in which a production may name a picture. */
const storedTexts = async (): Promise<string[]> => {
  const rows = await openStorage().all();
  // Spreading localStorage copies its entries into a plain object, whose values are the stored
  // texts.
  return [...rows.map(({ text }) => text ?? ''), ...Object.values<string>({ ...localStorage })];
};

/** Another page may still undo a deletion, so a page cleans up only when it is the only one. */
const sweepAlone = async (library: PictureLibrary): Promise<void> => {
  // With ifAvailable the request does not wait: if another page holds the lock, the callback gets
  // null and the sweep is skipped.
  await navigator.locks
    .request(PAGES_WITH_PICTURES, { ifAvailable: true }, async (lock) => lock && library.sweep(storedTexts))
    .catch((error) => console.warn(`[file] deleted images stay: ${messageOf(error)}`));
  // The promise never settles, so this page holds its shared lock until it goes away, and a later
  // page cannot get the exclusive one. This request has to come second, because the page's own
  // shared lock would otherwise rule out its sweep.
  await navigator.locks.request(PAGES_WITH_PICTURES, { mode: 'shared' }, () => new Promise(() => {}));
};

const chooseImage = async (library: PictureLibrary): Promise<Result<AddedImages>> => {
  const files = await chooseFiles(IMAGE_TYPES);
  if (files.length === 0) return NOTHING_CHOSEN;
  return addImages(files, {
    add: async (file) => {
      // Only the check matters here, and the result is dropped. A rejection skips library.add, so
      // a refused file is not stored.
      await readPicture(file, { types: IMAGE_TYPES, largestMegabytes: LARGEST_IMAGE_MB });
      return { fileName: file.name, filePath: await library.add(file, true) };
    },
    nameOf: ({ name }) => name,
    // Reuses refused for a single file, so a full browser is reported here with the same text as
    // elsewhere.
    reasonOf: (error) => refused('Unable to choose image.')(error).message,
  });
};

const chooseFilterFile = async (
  library: PictureLibrary,
  kind: FilterFileKind,
): Promise<Result<{ filePath: string }>> => {
  const file = await chooseFile(FILTER_FILES[kind]);
  if (!file) return NOTHING_CHOSEN;
  // Both conditions count. "Warm.CUBE" chosen as a lut is a table and only has its size checked,
  // while a PNG chosen as a lut goes through the image check below.
  const isTable = kind === 'lut' && file.name.toLowerCase().endsWith(COLOR_TABLE);
  if (isTable) checkSize(file, LARGEST_FILTER_FILE_MB);
  else await readPicture(file, { types: IMAGE_TYPES, largestMegabytes: LARGEST_FILTER_FILE_MB });
  return { ok: true, filePath: await library.add(file, false) };
};

/** Handles the operator's pictures, which this browser stores. Returns the function that gives the address of each. */
export const registerPictures = async ({
  bridge,
  account,
}: Pick<Shared, 'bridge' | 'account'>): Promise<PictureLibrary['addressOf']> => {
  const library = createPictureLibrary(
    createTable<KeptPicture>({ database: 'varnelo-studio-pictures', table: 'files', keyPath: 'filePath' }),
    account.signedInId,
  );
  const done = () => ({ ok: true as const });

  bridge.answer('assets', 'chooseImage', () => chooseImage(library).catch(refused('Unable to choose image.')));
  bridge.answer('assets', 'chooseFilterFile', ({ kind }) =>
    chooseFilterFile(library, kind).catch(refused('The file could not be read.')),
  );
  bridge.answer('assets', 'listImages', () =>
    library
      .list()
      .then((images) => ({ ok: true as const, images }))
      .catch(refused('Unable to list scene images.')),
  );
  bridge.answer('assets', 'readImage', ({ filePath }) =>
    library
      .read(filePath)
      .then(async ({ name, file }) => ({ ok: true as const, fileName: name, base64: await dataAddressOf(file) }))
      .catch(refused('Unable to read scene image.')),
  );
  bridge.answer('assets', 'deleteImage', ({ filePath }) =>
    library.remove(filePath).then(done, refused('Unable to delete the image.')),
  );
  bridge.answer('watermark', 'chooseImage', () => chooseLogo().catch(refused('Unable to choose image.')));

  // The Studio starts without them, too.
  await library.open().catch((error) => console.error(`[file] images are missing: ${messageOf(error)}`));
  // Not awaited, because sweepAlone ends in a lock request that never settles and registration
  // would never return.
  void sweepAlone(library);
  return library.addressOf;
};
