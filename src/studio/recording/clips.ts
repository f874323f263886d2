/*
 * Starts the replay buffer and saves its last seconds as a clip. A save takes the buffered media
 * up to now, picks the runs that cover the wanted time, hands them to the host and remembers the
 * new file in the media library. The store tells whether the buffer and the broadcast run, which
 * decides both the wording and what happens when there is nothing to save. Each outcome ends in a
 * notice that replaces the one shown while saving.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';
import { sizeText } from '../../ui';
import type { Notices, Store, StudioNotice, StudioState } from '../runtime';
import { readReplaySeconds, selectClipRuns } from './fragments';
import type { ReplayBuffer } from './replayBuffer';
import { savedTo } from './texts';

/**
 * Also the handle by which the notice is closed again, so showing and closing must use the same
 * title.
 */
const SAVING = 'Saving clip';
const SHOW_AGAIN = 'To show it again, press “Add source”, choose “Video”, and take the first file.';

type Given = {
  store: Store<StudioState>;
  save: NonNullable<VarNeloBridge['clips']>['save'];
  library: Pick<NonNullable<VarNeloBridge['media']>, 'rememberFile'> | undefined;
  buffer: ReplayBuffer;
  storage: Pick<Storage, 'getItem'>;
  notices: Notices;
  addLog: (line: string) => void;
};

/** The operator's actions on the replay buffer. Each shows its own result or error, and none throws. */
export const createClipActions = ({ store, save, library, buffer, storage, notices, addLog }: Given) => {
  const startReplayBuffer = async (): Promise<void> => {
    if (!save)
      return notices.showNoticeModal({ title: 'Replay buffer unavailable', text: 'This Studio cannot save clips.' });
    // A second start would disturb nothing visible to the operator, so it ends here without a
    // notice.
    if (store.getState().isReplayRunning) return;
    addLog('[clip] preparing an independent local Vero replay buffer.');
    try {
      await buffer.start();
    } catch (error) {
      const text = messageOf(error, 'Studio could not start the replay buffer.');
      addLog(`[clip] replay buffer could not start: ${text}`);
      notices.showNoticeModal({ title: 'Replay buffer could not start', text });
    }
  };

  /** Returns whether a clip was saved. */
  const saveReplayClip = async (): Promise<boolean> => {
    // Closes the waiting notice first, so that it does not stay beside the result.
    const answer = (notice: StudioNotice) => {
      notices.closeNoticeModal(SAVING);
      notices.showNoticeModal(notice);
    };
    const refuse = (title: string, text: string) => {
      answer({ title, text });
      return false;
    };
    if (!save) return refuse('Replay export unavailable', 'This Studio cannot save clips.');
    // Read at each save, so a changed length counts from the next clip on.
    const seconds = readReplaySeconds(storage);
    const what = store.getState().isReplayRunning
      ? `the last ${seconds} seconds of Vero`
      : 'the end of your last broadcast';
    // Saving takes seconds. Without a notice, the operator would press again.
    notices.showNoticeModal({ title: SAVING, text: `Studio saves ${what}.`, isDone: true });
    const { mimeType, fragments } = await buffer.mediaUntilNow();
    // The runs come back with the newest last. pop takes that one out, so of two runs A and B, B
    // becomes the clip's main part and earlier keeps only A. Without any run, newest is undefined.
    const earlier = selectClipRuns(fragments, seconds, performance.now());
    const newest = earlier.pop();
    if (!newest) {
      // Read again, because the state may have changed while the media was being collected.
      const { isVero, isReplayRunning } = store.getState();
      if (isReplayRunning)
        return refuse('Clip unavailable', 'There is nothing to save yet. Try again after a few seconds.');
      if (!isVero)
        return refuse(
          'Clip unavailable',
          'There is nothing to save yet. Go live, or start the replay buffer under Clips, and try again after a few seconds.',
        );
      // Not awaited, so the operator gets an answer at once. A failed start is caught and shown by
      // startReplayBuffer itself.
      void startReplayBuffer();
      return refuse(
        'Clip unavailable',
        'The replay buffer had stopped. It is starting again. Try again after a few seconds.',
      );
    }
    if (mimeType.startsWith('video/webm'))
      return refuse(
        'Replay unavailable in this browser',
        'Saving the last seconds of Vero needs MP4 recording, which this browser does not offer. Use VarNelo Desktop, Chrome or Edge.',
      );
    try {
      // A refusal by the host is turned into an error, so that it is logged and shown in the same
      // way as a failed call.
      const clip = await save({ ...newest, earlier, mimeType, seconds });
      if (!clip.ok) throw new Error(clip.message);
      addLog(`[clip] saved ${what} to ${clip.filePath} (${sizeText(clip.bytes)})`);
      // It is then the first tile of the video library, ready to be shown again.
      void library?.rememberFile?.({ filePath: clip.filePath, kind: 'video' }).catch(() => {});
      // The file comes last, because a notice in the corner puts both in one line.
      const text = library?.rememberFile ? `${SHOW_AGAIN}\n\n${savedTo(clip)}` : savedTo(clip);
      answer({ title: 'Clip saved', text, isDone: true });
      return true;
    } catch (error) {
      const text = messageOf(error, 'Unable to save the replay clip.');
      addLog(`[clip] ${text}`);
      return refuse('Clip failed', text);
    }
  };

  return { startReplayBuffer, saveReplayClip };
};
