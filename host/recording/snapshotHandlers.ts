/*
 * Stores snapshots that the page sends as base64, and shows a stored one in its folder. `save`
 * returns the path that `reveal` takes, and both ask for the snapshots folder anew on each call.
 */
import { fileStamp } from '../../bridge/media/recording';
import type { StudioFiles } from '../files/studioFiles';
import type { Shared } from '../shared';
import { answering, type RecordingLog } from './failures';
import { bytesOfBase64, fileInside, writeNewFile } from './savedFiles';

type Given = Pick<Shared, 'bridge' | 'showItemInFolder'> & {
  studioFiles: Pick<StudioFiles, 'snapshotsDir'>;
  log: RecordingLog;
};

export const registerSnapshotHandlers = ({ bridge, studioFiles, showItemInFolder, log }: Given): void => {
  const save = async ({ base64 }: { base64: string }) => {
    const bytes = bytesOfBase64(base64);
    // Node's decoder skips invalid characters instead of throwing, so unreadable text can arrive
    // here as zero bytes.
    if (bytes.length === 0) return { ok: false, message: 'Snapshot data is empty.' } as const;
    const fileName = `VarNelo-snapshot-${fileStamp(Date.now())}.png`;
    // The returned path can differ from `fileName`, because a name already taken gives way to a
    // free one.
    const filePath = await writeNewFile(studioFiles.snapshotsDir(), fileName, bytes);
    log.info('recording', 'snapshot saved');
    return { ok: true, filePath } as const;
  };

  const reveal = async ({ filePath }: { filePath: string }) => {
    const file = fileInside([studioFiles.snapshotsDir()], filePath);
    // A missing file and one outside the folder both give undefined, which fails this test too.
    if (!file?.toLowerCase().endsWith('.png')) throw new Error('The snapshot could not be found.');
    await showItemInFolder(file);
    return { ok: true } as const;
  };

  bridge.answer(
    'snapshot',
    'save',
    answering(save, 'Unable to save snapshot.', (why) => log.error('file', `failed to save snapshot: ${why}`)),
  );
  bridge.answer('snapshot', 'reveal', answering(reveal, 'Unable to open the snapshots folder.'));
};
