/*
 * Takes one still of the program, hands it to the host to be saved as a file and tells the user
 * how that went. The still has the size that the stored quality gives, and travels as a data
 * address. A refusal by the host and a thrown error both end in `fail`, so the caller gets false
 * and a notice is already on screen.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';
import type { Notices, Store, StudioState } from '../runtime';
import { outputSize, type ProgramOutput } from './programStream';
import { savedTo } from './texts';

type Given = {
  store: Store<StudioState>;
  save: NonNullable<VarNeloBridge['snapshot']>['save'];
  output: Pick<ProgramOutput, 'captureStill'>;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

/**
 * Resolves to the whole `data:…;base64,…` string, prefix included, so that is what `save` gets in
 * its `base64` field. A read error rejects, and the catch in `captureSnapshot` reports it.
 */
const dataAddressOf = (picture: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(picture);
  });

/** Saves a picture of Vero, in the size of the broadcast. */
export const createSnapshotActions = ({ store, save, output, notices: { showNoticeModal }, addLog }: Given) => {
  // Returns false so that a failing branch can log, notify and give its result in one `return`.
  const fail = (line: string, text: string) => {
    addLog(`[snapshot] ${line}`);
    showNoticeModal({ title: 'Snapshot failed', text });
    return false;
  };
  return {
    /** Returns whether a picture was saved. */
    captureSnapshot: async (): Promise<boolean> => {
      if (!save) {
        showNoticeModal({ title: 'Snapshot unavailable', text: 'This Studio cannot save snapshots.' });
        return false;
      }
      try {
        // The quality is read at the moment of the press. A stored 1280x720 in portrait gives a
        // still 720 wide and 1280 high.
        const picture = await output.captureStill(outputSize(store.getState().quality));
        const saved = await save({ base64: await dataAddressOf(picture) });
        if (!saved.ok)
          return fail(
            `save failed: ${saved.message || 'unknown error'}`,
            saved.message || 'Unable to save the snapshot.',
          );
        const { filePath } = saved;
        addLog(`[snapshot] saved to ${filePath}`);
        // The button that opens the folder is added only if the answer is not marked as a
        // download; spreading `false` adds nothing.
        showNoticeModal({
          title: 'Snapshot saved',
          text: savedTo(saved),
          isDone: true,
          ...(!saved.isDownload && {
            acceptText: 'Open folder',
            action: { kind: 'reveal-snapshot', filePath } as const,
          }),
        });
        return true;
      } catch (error) {
        return fail(
          messageOf(error, 'capture failed'),
          messageOf(error, 'Studio could not capture the current Vero image.'),
        );
      }
    },
  };
};
