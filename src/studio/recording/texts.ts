import type { RecordingEnd, SavedFile } from '../../../bridge/recording';
import type { StudioNotice } from '../runtime';

const KILOBYTE = 1024;
export const MEGABYTE = 1024 * KILOBYTE;
export const GIGABYTE = 1024 * MEGABYTE;

export const formatBytes = (count: number): string => {
  if (count < KILOBYTE) return `${Math.max(0, count)} B`;
  if (count < MEGABYTE) return `${(count / KILOBYTE).toFixed(0)} KB`;
  return count < GIGABYTE ? `${(count / MEGABYTE).toFixed(1)} MB` : `${(count / GIGABYTE).toFixed(2)} GB`;
};

export const savedTo = ({ filePath, isDownload }: SavedFile): string =>
  `${isDownload ? 'Your browser has it as a download:' : 'Saved to:'}\n${filePath}`;

const revealing = (filePath: string) => ({ kind: 'reveal-recording', filePath }) as const;

export const endLine = (end: RecordingEnd): string =>
  end.ok
    ? `[record] saved to ${end.filePath} (${formatBytes(end.bytes)})`
    : `[record] finalize failed: ${end.message || 'unknown error'}`;

/** `reason` is why the recording has ended by itself. A failure tells its own. */
export const endNotice = (end: RecordingEnd, reason = ''): StudioNotice => {
  if (end.ok)
    return {
      title: 'Recording saved',
      text: [reason, savedTo(end)].filter(Boolean).join('\n\n'),
      acceptText: 'OPEN',
      action: revealing(end.filePath),
    };
  const failure = {
    title: 'Recording could not be saved',
    text: end.message || 'Studio could not finalize the recording.',
  };
  return end.recoverablePath
    ? { ...failure, acceptText: 'Open recovery file', action: revealing(end.recoverablePath) }
    : { ...failure, acceptText: 'OK' };
};

/** One notice for all that a quit or a crash had left; its button leads to the first that needs a look. */
export const interruptedNotice = (ends: readonly RecordingEnd[]): StudioNotice | undefined => {
  const first = ends.find(({ ok }) => !ok) ?? ends[0];
  if (!first) return undefined;
  const told = ends.map((end) =>
    end.ok
      ? `An interrupted recording has been finished. ${savedTo(end)}`
      : `An interrupted recording could not be finished. ${end.message}`,
  );
  return { ...endNotice(first), text: told.join('\n\n') };
};
