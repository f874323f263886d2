import type { Failure, Result } from '../../bridge/declaration';
import type { ChosenImage } from '../../bridge/images';
import type { FileChoice } from '../../shell/index';
import { fileFailure } from '../files/failures';
import { IMAGE_FILE_EXTENSIONS } from '../files/localMedia';
import type { StudioFiles } from '../files/studioFiles';
import type { Shared } from '../shared';
import { createImageLibrary } from './imageLibrary';

type Given = Pick<Shared, 'bridge' | 'chooseFile' | 'log'> & {
  studioFiles: Pick<StudioFiles, 'assetsDir' | 'imageLibraryFile'>;
};

const CHOICE: FileChoice = {
  title: 'Choose Scene Image Layer',
  filter: { name: 'Images', extensions: IMAGE_FILE_EXTENSIONS },
};

export const registerStudioAssetHandlers = ({ bridge, studioFiles, chooseFile, log }: Given) => {
  const { assetsDir, imageLibraryFile: libraryFile } = studioFiles;
  const library = createImageLibrary({ assetsDir, libraryFile });
  const refused =
    (usual: string, logged?: string) =>
    (error: Error): Failure => {
      if (logged) log.error('file', `${logged}: ${error.message}`);
      return { ok: false, message: fileFailure(error, usual) };
    };
  const chooseImage = async (): Promise<Result<ChosenImage>> => {
    const picked = await chooseFile(CHOICE);
    return picked ? { ok: true, ...(await library.add(picked)) } : { ok: false, canceled: true, message: '' };
  };

  bridge.answer('assets', 'chooseImage', () => chooseImage().catch(refused('Unable to choose image.')));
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
      .then(() => ({ ok: true as const }))
      .catch(refused('Unable to delete the image.')),
  );
  return { library };
};
