/*
 * Answers the bridge's requests about the recording folder, and saves recordings that arrive in
 * one piece. Small functions do the work with the help of the storage functions and the writer.
 * All but the one for getFolder are wrapped in answering together with a text for failures, so
 * they can simply throw. A chosen folder is only written to the settings here. Whoever asks for
 * the current place gets the writer's own place first, and the folder from folder() only if the
 * writer has none.
 */
import { mkdir } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { RecordingStorage, WholeRecording } from '../../bridge/media/recording';
import type { AccountSettings } from '../files/accountSettings';
import type { Shared } from '../shared';
import { answering, type RecordingLog } from './failures';
import { findRecording, safeFileName } from './fileNames';
import { measureFolder, obstacleIn, type RecordingFolder } from './recordingFolder';
import { bytesOfBase64, isFilm, writeNewFile } from './savedFiles';
import type { RecordingWriter } from './writer';

type Given = Pick<Shared, 'bridge' | 'chooseFolder' | 'showItemInFolder'> & {
  /** The chosen folder. */
  folder: () => RecordingFolder;
  writer: Pick<RecordingWriter, 'place' | 'findPlace'>;
  defaultFolder: string;
  wholeRecordingFolder: string;
  settings: Pick<AccountSettings, 'writeStudioConfig'>;
  log: RecordingLog;
};

/** Handles the recording folder: choosing it, measuring its free space, and showing a saved recording in it. */
export const registerRecordingStorageHandlers = ({ bridge, folder, writer, settings, log, ...given }: Given): void => {
  /** Whoever asks where the recording is means the one that is running. */
  const placeNow = () => writer.place() ?? folder();

  const choose = async () => {
    const now = folder();
    // The dialog would wait for a drive that does not respond.
    const startIn = await measureFolder(now).then(
      () => now.path,
      () => given.defaultFolder,
    );
    const chosen = await given.chooseFolder({ title: 'Choose where to save VarNelo recordings', startIn });
    if (!chosen) return { ok: false, canceled: true, message: '' } as const;
    // The check comes before the setting is written, so a refused folder leaves the earlier choice
    // in force. The chosen path need not exist yet, hence mayBeMade.
    const obstacle = await obstacleIn({ path: chosen, mayBeMade: true });
    if (obstacle) throw new Error(`${obstacle} Choose another folder for recordings.`);
    settings.writeStudioConfig({ recordingFolder: chosen });
    return { ok: true, folder: chosen } as const;
  };

  const measure = async (): Promise<RecordingStorage> => {
    const place = placeNow();
    const { totalBytes, freeBytes } = await measureFolder(place);
    // A disk that reports a total size of 0 counts as not measured: ok is false, although the
    // folder is still named.
    return { ok: totalBytes > 0, folder: place.path, totalBytes, freeBytes };
  };

  const tryNow = async () => {
    const { path, refused } = await writer.findPlace();
    return refused
      ? ({ ok: false, message: `${refused.reason} Recordings go to ${path}.` } as const)
      : ({ ok: true } as const);
  };

  /** Works in any folder. */
  const reveal = async (request: { filePath: string }) => {
    const wanted = String(request.filePath ?? '').trim();
    const filePath = await findRecording(wanted);
    // The ending is checked on the name that was asked for, but the file shown is the one that
    // findRecording returned. The two can differ, for example when a.part.mp4 has become a.mp4 by
    // now.
    if (!isFilm(wanted) || !filePath) throw new Error('The saved recording could not be found.');
    await given.showItemInFolder(resolve(filePath));
    return { ok: true, filePath } as const;
  };

  const saveWhole = async (request: WholeRecording) => {
    // Keeping only letters and digits leaves no dots or separators for the file name: "We Bm!"
    // becomes "webm", and a format of punctuation alone falls back to "webm".
    const format = request.format?.replace(/[^a-z\d]/gi, '').toLowerCase() || 'webm';
    const name = safeFileName(request.fileName || `VarNelo-recording-${Date.now()}`);
    const bytes = bytesOfBase64(request.base64);
    if (bytes.length === 0) return { ok: false, message: 'Recording data is empty.' } as const;
    await mkdir(given.wholeRecordingFolder, { recursive: true });
    // The comparison is case-sensitive, so a name that ends in .WEBM gets a second ending and
    // becomes .WEBM.webm.
    const fileName = name.endsWith(`.${format}`) ? name : `${name}.${format}`;
    const filePath = await writeNewFile(given.wholeRecordingFolder, fileName, bytes);
    log.info('recording', `recording saved (${format})`);
    return { ok: true, filePath } as const;
  };

  bridge.answer('recording', 'getFolder', () => ({ folder: placeNow().path }));
  bridge.answer('recording', 'chooseFolder', answering(choose, 'Unable to choose a folder.'));
  bridge.answer('recording', 'getStorage', answering(measure, 'Unable to inspect recording storage.'));
  bridge.answer('recording', 'tryFolder', answering(tryNow, 'Unable to write to the recording folder.'));
  bridge.answer('recording', 'reveal', answering(reveal, 'Unable to open the recording folder.'));
  bridge.answer(
    'app',
    'saveRecording',
    answering(saveWhole, 'Unable to save recording.', (why) => log.error('file', `failed to save recording: ${why}`)),
  );
};
