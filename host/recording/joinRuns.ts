import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ReplayRun } from '../../bridge/media/recording';
import { failureDetail, runProcess } from '../ffmpeg/runProcess';
import { STRETCH_TO_THE_CLOCK, USUAL_SOUND_KBPS } from './finalize/remux';

const STEP_WITHIN_MS = 60_000;
/** Fills gaps at the seams immediately. Stretching the sound instead would put the rest of the clip out of sync. */
const CLOSE_THE_SEAMS = 'aresample=async=1:min_hard_comp=0.002:first_pts=0';

/**
 * Joins the runs of several recorders into one MP4. The picture is copied, because each run begins with a key frame and
 * can end anywhere. Each run is first cut separately: FFmpeg's list would end all streams of a file as soon as one
 * reaches the cut, and the sound of a fragment comes after its picture.
 */
export const joinRuns = async (runs: ReplayRun[], ffmpegPath: string): Promise<Buffer> => {
  const folder = await mkdtemp(join(tmpdir(), 'varnelo-clip-'));
  const ffmpeg = async (...given: string[]) => {
    const result = await runProcess(ffmpegPath, ['-loglevel', 'error', ...given], { timeoutMs: STEP_WITHIN_MS });
    if (result.code !== 0) throw new Error(`FFmpeg could not join the clip: ${failureDetail(result)}`);
  };
  try {
    const list: string[] = [];
    for (const [index, { init, fragments, cutAtSeconds }] of runs.entries()) {
      const whole = join(folder, `${index}.mp4`);
      const piece = `${index}.nut`;
      const cut = cutAtSeconds === undefined ? undefined : Number(cutAtSeconds).toFixed(6);
      await writeFile(whole, [init, ...fragments]);
      await ffmpeg(
        ...['-copyts', '-i', whole, '-map', '0:v:0', '-map', '0:a:0', '-c:v', 'copy', '-c:a', 'pcm_f32le'],
        ...(cut ? ['-af', `${STRETCH_TO_THE_CLOCK},atrim=end=${cut}`, '-to', cut] : ['-af', STRETCH_TO_THE_CLOCK]),
        join(folder, piece),
      );
      list.push(`file ${piece}`, ...(cut ? [`outpoint ${cut}`] : []));
    }
    const listPath = join(folder, 'runs.txt');
    const clip = join(folder, 'clip.mp4');
    await writeFile(listPath, list.join('\n'));
    await ffmpeg(
      ...['-f', 'concat', '-i', listPath, '-c:v', 'copy'],
      ...['-c:a', 'aac', '-b:a', `${USUAL_SOUND_KBPS}k`, '-af', CLOSE_THE_SEAMS, clip],
    );
    return await readFile(clip);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
};
