import type { RecordingEnd, RecordingEnds, SavedFile } from '../../../bridge/media/recording';
import { sizeText } from '../../ui';
import type { StudioNotice } from '../runtime';

export const savedTo = ({ filePath, isDownload }: SavedFile): string =>
  `${isDownload ? 'Saved to your downloads:' : 'Saved to:'}\n${filePath}`;

/** Shown at once, and again when the first file has been saved. */
export const IN_NEW_FILE = {
  title: 'Recording goes on in a new file',
  text: 'Some seconds may be missing between the two.',
};

const lastParts = (path: string, count: number) => path.split('/').slice(-count).join('/');

/** The chosen folder cannot be used now. */
export const elsewhereNotice = (
  { folder, reason }: { folder: string; reason: string },
  filePath: string,
): StudioNotice => ({
  title: 'Recording in another folder',
  text: `${reason} This recording is in ${lastParts(filePath, 3).replace(/\/[^/]*$/, '')}, not in ${lastParts(folder, 1)}.`,
});

/** The operator has chosen another folder during a recording. */
export const nextFileNotice = (folder: string): StudioNotice => ({
  title: 'Recording folder changed',
  text: `The next file goes to ${lastParts(folder, 1)}. This one stays where it is.`,
});

export const LITTLE_ROOM = 'The disk will soon be full';

/** It names the time of day, since it may stand in the corner for an hour. */
export const littleRoomNotice = (folder: string, seconds: number): StudioNotice => {
  const end = new Date(Date.now() + seconds * 1000);
  const time = end.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  return {
    title: LITTLE_ROOM,
    text: `${lastParts(folder, 1)} has room until about ${time}. Free some space, or choose another folder for what follows.`,
  };
};

const revealing = (filePath: string) => ({ kind: 'reveal-recording', filePath }) as const;

export const endLine = (end: RecordingEnd): string =>
  end.ok
    ? `[record] saved to ${end.filePath} (${sizeText(end.bytes)})`
    : `[record] finalize failed: ${end.message || 'unknown error'}`;

/** Closed when the file is finished, or tried again. */
export const POSTPONED = 'Recording not finished yet';

const noticeOfOne = (end: RecordingEnd): StudioNotice => {
  if (end.ok)
    return {
      title: 'Recording saved',
      text: savedTo(end),
      acceptText: 'Open',
      action: revealing(end.filePath),
      isDone: true,
    };
  const failure = {
    title: end.isPostponed ? POSTPONED : 'Recording could not be saved',
    text: end.message || 'Studio could not finalize the recording.',
  };
  return end.recoverablePath
    ? { ...failure, acceptText: 'Open recovery file', action: revealing(end.recoverablePath) }
    : failure;
};

/** The first failure, else the first file. The notice's button opens it. */
const mostUrgent = (ends: readonly RecordingEnd[]) => ends.find(({ ok }) => !ok) ?? ends[0];

export const endNotice = ({ earlier = [], ...end }: RecordingEnds): StudioNotice => {
  if (earlier.length === 0) return noticeOfOne(end);
  const ends = [...earlier, end];
  const told = ends.map((one) => (one.ok ? savedTo(one) : one.message));
  const why = `This disk does not accept larger files, so the recording is in ${ends.length} files.`;
  return { ...noticeOfOne(mostUrgent(ends) ?? end), text: [why, ...told].filter(Boolean).join('\n\n') };
};

/** "Recording saved" alone would say that the next show is not recorded. */
export const ofLastShow = (notice: StudioNotice): StudioNotice =>
  notice.isDone
    ? { ...notice, title: 'Last show saved', text: `Each show gets its own file.\n\n${notice.text}` }
    : notice;

export const BROKEN_OFF = 'Recording stopped';
export const NOT_STARTED = 'Recording could not start';

/**
 * For a file that ended by itself. The operator may believe that it still grows, so this notice stays, even if the file
 * is saved.
 */
export const brokenNotice = (ends: RecordingEnds, reason: string, goesOn: boolean): StudioNotice => {
  const notice = endNotice(ends);
  if (goesOn && !ends.ok && !ends.isPostponed) return notice;
  const { title, text } = goesOn ? IN_NEW_FILE : { title: BROKEN_OFF, text: reason };
  return { ...notice, title, text: `${text}\n\n${notice.text}`, isDone: false };
};

/** One notice for all recordings that a quit or a crash had interrupted. */
export const interruptedNotice = (ends: readonly RecordingEnd[]): StudioNotice | undefined => {
  const first = mostUrgent(ends);
  if (!first) return undefined;
  const told = ends.map((end) =>
    end.ok
      ? `An interrupted recording has been finished. ${savedTo(end)}`
      : `An interrupted recording ${end.isPostponed ? 'is not finished yet' : 'could not be finished'}. ${end.message}`,
  );
  return { ...noticeOfOne(first), title: 'Interrupted recording', text: told.join('\n\n'), isDone: false };
};
