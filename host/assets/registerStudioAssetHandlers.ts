/*
 * Answers the page's requests about scene images and filter files: choosing, listing, reading and
 * deleting. The handlers share one image library and turn a failure into an answer with a message,
 * so that the page gets a result instead of a rejection. A deleted image passes through two
 * objects: the library removes it, then its name goes to the record of deleted images. That record
 * is swept only when the caller asks for it through the returned object.
 */
import { basename, dirname, join } from 'node:path';
import type { Failure, Result } from '../../bridge/declaration';
import type { AddedImages, FilterFileKind } from '../../bridge/media/images';
import type { FileChoice } from '../../shell/index';
import { fileFailure } from '../files/failures';
import { COLOUR_TABLE_EXTENSION, IMAGE_FILE_EXTENSIONS } from '../files/localMedia';
import type { StudioFiles } from '../files/studioFiles';
import { pageStorageFolder } from '../pageStorage/pageStorage';
import type { Shared } from '../shared';
import { addImages } from './addImages';
import { createDeletedImages } from './deletedImages';
import { createImageLibrary } from './imageLibrary';

type Given = Pick<Shared, 'bridge' | 'chooseFile' | 'chooseFiles' | 'log' | 'profileFolder'> & {
  studioFiles: Pick<StudioFiles, 'assetsDir' | 'imageLibraryFile' | 'trouble'>;
};

const CHOICE: FileChoice = {
  title: 'Choose Scene Image Layer (PNG, JPEG, WebP or GIF)',
  filter: { name: 'Images', extensions: IMAGE_FILE_EXTENSIONS },
};

const FILTER_FILES: Record<FilterFileKind, FileChoice> = {
  lut: {
    title: 'Choose a LUT',
    filter: { name: 'LUT files', extensions: [COLOUR_TABLE_EXTENSION, 'png'] },
  },
  image: { title: 'Choose a mask image', filter: CHOICE.filter },
};

export const registerStudioAssetHandlers = ({ bridge, studioFiles, log, profileFolder, ...given }: Given) => {
  const { chooseFile, chooseFiles } = given;
  const { assetsDir, imageLibraryFile: libraryFile } = studioFiles;
  const library = createImageLibrary({ assetsDir, libraryFile });
  const deleted = createDeletedImages({
    file: join(profileFolder, 'deleted-images.json'),
    assetsDir,
    namedIn: [pageStorageFolder(profileFolder), dirname(libraryFile())],
  });
  // Called with its texts first, it gives a handler for a rejected promise. Without the second
  // text, the failure reaches the page but not the log.
  const refused =
    (usual: string, logged?: string) =>
    (error: Error): Failure => {
      if (logged) log.error('file', `${logged}: ${error.message}`);
      return { ok: false, message: fileFailure(error, usual) };
    };
  const reasonOf = (error: unknown) => fileFailure(error, 'Unable to choose image.');
  const chooseImage = async (): Promise<Result<AddedImages>> => {
    const files = await chooseFiles(CHOICE);
    // Cancelling is reported with its own flag and an empty message, so that it can be told from a
    // failure.
    if (files.length === 0) return { ok: false, canceled: true, message: '' };
    return addImages(files, { add: library.add, nameOf: (path) => basename(path), reasonOf });
  };

  bridge.answer('assets', 'chooseImage', () =>
    chooseImage().catch((error) => ({ ok: false, message: reasonOf(error) })),
  );
  bridge.answer('assets', 'listImages', () =>
    library
      .list()
      .then((images) => ({ ok: true as const, images }))
      .catch(refused('Unable to list scene images.', 'failed to list scene images')),
  );
  bridge.answer('assets', 'readImage', ({ filePath }) =>
    library
      .read(filePath)
      .then((image) => ({ ok: true as const, ...image }))
      .catch(refused('Unable to read scene image.', 'failed to read scene image')),
  );
  bridge.answer('assets', 'deleteImage', ({ filePath }) =>
    library
      .remove(filePath)
      .then((name) => {
        // Runs only after the library has removed the image, so a failed removal is not recorded
        // as deleted.
        deleted.add(name);
        return { ok: true as const };
      })
      .catch(refused('Unable to delete the image.')),
  );
  const chooseFilterFile = async (kind: FilterFileKind): Promise<Result<{ filePath: string }>> => {
    const picked = await chooseFile(FILTER_FILES[kind]);
    if (!picked) return { ok: false, canceled: true, message: '' };
    const unreadable = refused(`Could not read ${basename(picked)}.`);
    // As the second argument of then, the handler covers only a failed import, and names the file.
    // A failing dialog ends in the general message of the caller's catch.
    return library.addForFilter(picked).then((filePath) => ({ ok: true as const, filePath }), unreadable);
  };
  bridge.answer('assets', 'chooseFilterFile', ({ kind }) =>
    chooseFilterFile(kind).catch(refused('The file could not be read.')),
  );
  return {
    library,
    /** Call this once the folder of this launch is known. In another one, there are none of these images. */
    sweepDeleted: () => {
      if (studioFiles.trouble()) return;
      // Nobody waits for the sweep, so its failure must be caught here.
      deleted.sweep().catch((error) => log.warn('file', `deleted images stay: ${error.message}`));
    },
  };
};
