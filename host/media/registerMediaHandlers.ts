/*
 * Answers the page's requests about media files: choosing one in a dialog, checking that it
 * exists, and listing, remembering or forgetting library entries. The handlers share one library,
 * made at registration. A path from the page is first reduced to a string, and an empty one means
 * that there is no usable path. Requests to remember or forget then get a refusal, and the library
 * is left alone.
 */
import { basename } from 'node:path';
import type { Result } from '../../bridge/declaration';
import type { ChosenMediaFile, MediaKind } from '../../bridge/media/media';
import type { FileChoice } from '../../shell/index';
import { fileFailure } from '../files/failures';
import { MEDIA_FILE_EXTENSIONS } from '../files/localMedia';
import { regularFile } from '../files/ordinaryFiles';
import type { StudioFiles } from '../files/studioFiles';
import type { Shared } from '../shared';
import { createMediaLibrary, fileSize } from './mediaLibrary';

type Given = Pick<Shared, 'bridge' | 'chooseFile'> & { studioFiles: Pick<StudioFiles, 'mediaLibraryFile'> };

const VIDEO = { name: 'Video', extensions: MEDIA_FILE_EXTENSIONS.video };
const AUDIO = { name: 'Audio', extensions: MEDIA_FILE_EXTENSIONS.audio };
const BOTH = { name: 'Media', extensions: [...VIDEO.extensions, ...AUDIO.extensions] };

/** The dialog for a video source does not offer audio files, because they have no picture. */
const choiceOf = (kind: MediaKind | undefined): FileChoice => {
  if (kind === 'video') return { title: 'Choose a video file', filter: VIDEO };
  if (kind === 'audio') return { title: 'Choose an audio file (MP3, OGG, AAC or WAV)', filter: AUDIO };
  // Also reached by a kind that is neither of the two, so such a request still opens a dialog.
  return { title: 'Choose a video or audio file', filter: BOTH, otherFilters: [VIDEO, AUDIO] };
};

/**
 * The type of a request is not enforced at run time, so a path such as 5 has to be caught here.
 */
const pathIn = (request: { filePath?: unknown } | undefined): string =>
  typeof request?.filePath === 'string' ? request.filePath : '';

/** Files are identified by their path, and stay where they are. */
export const registerMediaHandlers = ({ bridge, studioFiles, chooseFile }: Given): void => {
  const library = createMediaLibrary({ libraryFile: studioFiles.mediaLibraryFile });
  const choose = async (kind: MediaKind | undefined): Promise<Result<ChosenMediaFile>> => {
    const filePath = await chooseFile(choiceOf(kind));
    // A closed dialog is not a failure, so the page gets no text to show.
    if (!filePath) return { ok: false, canceled: true, message: '' };
    // The file can disappear after it was chosen. It is then reported with size 0.
    return { ok: true, filePath, fileName: basename(filePath), sizeBytes: (await fileSize(filePath)) ?? 0 };
  };

  // A dialog that cannot be opened becomes an answer with a message instead of a rejected call.
  bridge.answer('media', 'chooseFile', ({ kind }) =>
    choose(kind).catch((error) => ({ ok: false, message: fileFailure(error, 'Unable to choose a media file.') })),
  );
  bridge.answer('media', 'fileExists', async (request) => {
    const file = await regularFile(pathIn(request));
    // The version lets the page notice that a file was replaced under the same path. A size of 3
    // and a modification time of 1000 give "3-1000". Without a file, the field is left out.
    return { ok: true as const, exists: file !== undefined, ...(file && { version: `${file.size}-${file.mtimeMs}` }) };
  });
  bridge.answer('media', 'listLibrary', async () => ({ ok: true as const, items: await library.list() }));
  bridge.answer('media', 'rememberFile', async (request) => {
    const ok = pathIn(request) !== '';
    // Awaited, so that the page gets its answer only after the entry was handed to the list.
    if (ok) await library.remember(request);
    return { ok };
  });
  bridge.answer('media', 'forgetFile', (request) => {
    const ok = pathIn(request) !== '';
    if (ok) library.forget(request.filePath);
    return { ok };
  });
};
