/*
 * Connects the page's recording, snapshot and clip requests to the code that stores their files.
 * One journal goes into one finisher and that into one writer, so running and interrupted
 * recordings are handled through the same objects. The folder setting is read anew on each call,
 * so a change applies to the next recording without a restart. The caller gets back only
 * `cleanup`, which has to be awaited for files to be closed properly.
 */
import type { AccountSettings } from '../files/accountSettings';
import type { StudioFiles } from '../files/studioFiles';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import { registerClipHandlers } from './clipHandlers';
import type { RecordingLog } from './failures';
import { createFinisher } from './finisher';
import { registerRecordingStorageHandlers } from './folderHandlers';
import { createJournal } from './journal';
import type { RecordingFolder } from './recordingFolder';
import { registerSnapshotHandlers } from './snapshotHandlers';
import { createRecordingWriter } from './writer';

type Given = Pick<Shared, 'bridge' | 'profileFolder' | 'findMediaTools' | 'chooseFolder' | 'showItemInFolder'> & {
  mainWindow: Pick<MainWindow, 'push' | 'onPageGone' | 'onPageNavigated'>;
  /** Used when the account has not chosen a folder. */
  defaultFolder: string;
  /** For a recording that a page sends in one piece. */
  wholeRecordingFolder: string;
  settings: Pick<AccountSettings, 'account' | 'readStudioConfig' | 'writeStudioConfig'>;
  studioFiles: Pick<StudioFiles, 'snapshotsDir' | 'replaysDir' | 'clipsDir'>;
  log: RecordingLog;
};

/** The host's part of recordings, snapshots and clips: the page encodes them, and the host stores the files. */
export const createRecording = (given: Given) => {
  const { bridge, mainWindow, findMediaTools, log } = given;
  const folder = (): RecordingFolder => {
    const { recordingFolder } = given.settings.readStudioConfig();
    // A blank setting such as "  " counts as no choice. Otherwise the text is used untrimmed.
    const path = typeof recordingFolder === 'string' && recordingFolder.trim() ? recordingFolder : given.defaultFolder;
    // Compares text, so a chosen path that equals the default may be made as well.
    return { path, mayBeMade: path === given.defaultFolder };
  };
  const journal = createJournal(given.profileFolder, log);
  const finisher = createFinisher({ journal, account: given.settings.account, findMediaTools, log });
  const requestStop = () => mainWindow.push(bridge.eventChannel('recording', 'onStopRequest'));
  const writer = createRecordingWriter({ ...given, finisher, folder, requestStop });

  bridge.answer('recording', 'start', writer.start);
  bridge.answer('recording', 'append', writer.append);
  bridge.answer('recording', 'stop', writer.stop);
  bridge.answer('recording', 'finishInterrupted', writer.finishInterrupted);
  // Both events may come for one page: `abandon` does nothing more once no recording is active.
  mainWindow.onPageGone(writer.abandon);
  mainWindow.onPageNavigated(writer.abandon);

  registerRecordingStorageHandlers({ ...given, folder, writer });
  registerSnapshotHandlers(given);
  const clips = registerClipHandlers(given);
  // Waits for both at once, since the writer limits how long it waits for the page.
  return { cleanup: () => Promise.all([writer.shutdown(), clips.settled()]) };
};
