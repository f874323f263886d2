/*
 * Saves replay clips from the page's buffered media, lists them and shows them in their folder. On
 * saving, the runs are joined if possible, written to a part file, and then finished or moved to
 * their final name. Each step has a fallback, so a failed join or finalization still leaves a
 * playable name for the buffered bytes. Saves in progress are remembered, so that quitting can
 * wait for them.
 */
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { type Clip, type ClipList, fileStamp, type ReplayMedia, type ReplayRun } from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import type { StudioFiles } from '../files/studioFiles';
import type { Shared } from '../shared';
import { answering } from './failures';
import { isUnfinishedName, moveToFreeName, recordingPartPath, uniqueRecordingFilePath } from './fileNames';
import { type Finalizing, finalizeMp4Recording, isWebm } from './finalize/finalize';
import { joinRuns } from './joinRuns';
import { normalizeRecordingMetadata } from './metadata';
import { fileInside, isFilm, writeNewFile } from './savedFiles';

/**
 * Stands in when the page gives no length, or zero.
 */
const USUAL_SECONDS = 30;

type Given = Omit<Finalizing, 'stop'> &
  Pick<Shared, 'bridge' | 'showItemInFolder'> & { studioFiles: Pick<StudioFiles, 'replaysDir' | 'clipsDir'> };

const hasBytes = (value: unknown): value is Uint8Array => value instanceof Uint8Array && value.length > 0;

/**
 * A folder that cannot be read counts as empty. Part files and files being finalized are left out,
 * so a clip appears once it has its final name.
 */
const clipsIn = async (folder: string): Promise<Clip[]> => {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const films = entries.filter((entry) => entry.isFile() && isFilm(entry.name) && !isUnfinishedName(entry.name));
  return Promise.all(
    films.map(async ({ name }) => {
      const filePath = join(folder, name);
      const { size, birthtimeMs, mtimeMs } = await stat(filePath);
      // Not every file system stores when a file was created.
      return { name, filePath, bytes: size, createdAt: new Date(birthtimeMs || mtimeMs).toISOString() };
    }),
  );
};

export const registerClipHandlers = ({ bridge, studioFiles, showItemInFolder, findMediaTools, log }: Given) => {
  /** Earlier releases saved clips in the second folder. */
  const folders = () => [studioFiles.replaysDir(), studioFiles.clipsDir()];

  // Gives undefined instead of an error, which tells `saveFilm` to keep the part file as the clip.
  const finalize = async (filePath: string, partPath: string, seconds: number) => {
    const stoppedAt = Date.now();
    // The start is counted back from now. A length of 45 puts it 45,000 ms earlier, 0 uses 30 s,
    // and 0.4 is raised to 1 s.
    const startedAt = stoppedAt - Math.max(1, Number(seconds) || USUAL_SECONDS) * 1000;
    const metadata = normalizeRecordingMetadata({ title: 'VarNelo Vero replay' });
    const recorded = { filePath, partPath, format: 'mp4', startedAt, stoppedAt, metadata } as const;
    try {
      const clip = await finalizeMp4Recording(recorded, { findMediaTools, log });
      log.info('recording', `replay saved (${clip.bytes} bytes, ${clip.durationSeconds?.toFixed(1)}s)`);
      return { ok: true, filePath: clip.filePath, bytes: clip.bytes } as const;
    } catch (error) {
      log.warn('recording', `replay finalize skipped: ${messageOf(error)}`);
      return undefined;
    }
  };

  /** Saves a clip. The moment cannot be repeated, so if the clip cannot be finished, it is saved as it was buffered. */
  const saveFilm = async (bytes: Buffer, seconds: number) => {
    // Decided from the bytes, because the file's ending and the choice to finalize both depend on
    // it.
    const format = isWebm(bytes) ? 'webm' : 'mp4';
    const folder = studioFiles.replaysDir();
    const wanted = await uniqueRecordingFilePath(folder, `VarNelo-replay-${fileStamp(Date.now())}.${format}`, format);
    // Written under the part name first, so that a listing meanwhile does not show a half-written
    // clip.
    const partPath = await writeNewFile(folder, basename(recordingPartPath(wanted, format)), bytes);

    // WebM skips this step and goes straight to its final name.
    const finished = format === 'mp4' && (await finalize(wanted, partPath, seconds));
    if (finished) return finished;
    const filePath = await moveToFreeName(partPath, wanted, format);
    log.info('recording', `replay saved (${bytes.length} bytes)`);
    return { ok: true, filePath, bytes: bytes.length } as const;
  };

  const joined = async (runs: ReplayRun[]) => {
    const tools = findMediaTools();
    // A single run without a cut needs no joining. One with `cutAtSeconds` goes through the tool
    // even when it is alone.
    if (!tools || (runs.length === 1 && runs[0]?.cutAtSeconds === undefined)) return undefined;
    return joinRuns(runs, tools.ffmpegPath).catch((error) => {
      log.warn('recording', `replay saved in pieces: ${messageOf(error)}`);
    });
  };

  /** If the runs cannot be joined, each becomes a clip of its own, and the answer names the newest. */
  const save = async ({ earlier = [], seconds, ...newest }: ReplayMedia) => {
    // Puts the newest run last, which the joining order and the fallback below rely on. Empty
    // fragments are dropped.
    const runs = [...earlier, newest].map((run) => ({ ...run, fragments: (run.fragments ?? []).filter(hasBytes) }));
    // One run without a start or media refuses the whole request, before anything is written.
    if (!runs.every(({ init, fragments }) => hasBytes(init) && fragments.length > 0))
      return { ok: false, message: 'No replay media is available yet.' } as const;
    const whole = await joined(runs);
    if (whole) return saveFilm(whole, seconds);
    const asBuffered = ({ init, fragments }: ReplayRun) => saveFilm(Buffer.concat([init, ...fragments]), seconds);
    // One after the other, because clips saved in the same moment would otherwise look for a free
    // name at the same time.
    for (const run of runs.slice(0, -1)) await asBuffered(run);
    return asBuffered(runs.at(-1) as ReplayRun);
  };

  const list = async (): Promise<ClipList> => {
    try {
      const clips = (await Promise.all(folders().map(clipsIn))).flat();
      // ISO times in UTC sort as text in the order of time. Swapping a and b puts the newest
      // first.
      return { ok: true, clips: clips.sort((a, b) => b.createdAt.localeCompare(a.createdAt)) };
    } catch (error) {
      const message = messageOf(error, 'Unable to list replay clips.');
      log.error('file', `failed to list replay clips: ${message}`);
      return { ok: false, clips: [], message };
    }
  };

  const reveal = async ({ filePath }: { filePath: string }) => {
    // The path comes from the page, so it must lie in one of the clip folders and be a film before
    // it is shown.
    const file = fileInside(folders(), filePath);
    if (!file || !isFilm(file)) return { ok: false, message: 'Clip file is unavailable.' } as const;
    await showItemInFolder(file);
    return { ok: true } as const;
  };

  const logFailure = (what: string) => (why: string) => log.error('file', `failed to ${what} replay clip: ${why}`);
  // `settled` waits for the saves that are in this set when it is called.
  const saving = new Set<Promise<unknown>>();
  const saveAndCount = (media: ReplayMedia) => {
    const saved = save(media);
    saving.add(saved);
    return saved.finally(() => saving.delete(saved));
  };
  bridge.answer('clips', 'save', answering(saveAndCount, 'Unable to save the replay clip.', logFailure('save')));
  // `list` needs no `answering`, since it turns its own errors into an answer with an empty list.
  bridge.answer('clips', 'list', list);
  bridge.answer('clips', 'reveal', answering(reveal, 'Unable to reveal the replay clip.', logFailure('reveal')));
  return {
    /** Wait for this before the Studio ends. An unfinished clip would never be listed. */
    settled: () => Promise.allSettled(saving),
  };
};
