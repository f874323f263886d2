import { open, stat } from 'node:fs/promises';
import type { FinishedRecording } from '../../../bridge/media/recording';
import { failureDetail, runProcess } from '../../ffmpeg/runProcess';
import type { MediaTools } from '../../ffmpeg/search';
import { codeOf } from '../../files/failures';
import type { RecordingLog } from '../failures';
import { discard, moveToFreeName, recordingFinalizingPath } from '../fileNames';
import { inspectFinalizedMp4 } from './mp4Boxes';
import {
  heardSeconds,
  mediaDuration,
  type ProbeReport,
  probeRecording,
  streamOf,
  streamSeconds,
  verifyRecordingSeek,
} from './probe';
import { buildRecordingFinalizeArgs, finalizeTimeoutMs, type Recorded, wallClockSeconds } from './remux';
import { validateFinalizedRecording } from './validation';

const WEBM_SIGNATURE = Buffer.from([0x1a, 0x45, 0xdf, 0xa3]);
/** Probing a part file may take this much longer for each second of the recording. */
const PROBE_MS_PER_SECOND = 50;
/** A larger difference between sound and picture would be noticed. */
const OUT_OF_STEP_SECONDS = 0.25;

export type Finalizing = {
  findMediaTools: () => MediaTools | undefined;
  log: RecordingLog;
  /** Stops FFmpeg, and with it this work. */
  stop?: AbortSignal;
};

export const isWebm = (head: Uint8Array): boolean => WEBM_SIGNATURE.equals(head.subarray(0, WEBM_SIGNATURE.length));

const looksPlayable = async ({ partPath, format }: Recorded): Promise<boolean> => {
  const file = await open(partPath).catch(() => undefined);
  if (!file) return false;
  const { buffer } = await file.read(Buffer.alloc(64)).finally(() => file.close());
  return format === 'webm' ? isWebm(buffer) : buffer.includes('ftyp', 4);
};

/** Without FFmpeg, a WebM is kept as it is. A fragmented MP4 is not, because common players show no duration for it. */
const publishPlayablePart = async (recorded: Recorded, log: RecordingLog): Promise<FinishedRecording> => {
  if (!(await looksPlayable(recorded)))
    throw new Error('The recoverable recording is not a recognizable playable media container.');
  if (recorded.format === 'mp4')
    throw new Error(
      'The bundled media finalizer is unavailable, so Studio could not close the MP4 with duration metadata.',
    );
  const filePath = await moveToFreeName(recorded.partPath, recorded.filePath, recorded.format);
  log.warn(
    'recording',
    'FFmpeg was unavailable; published the already-playable fragmented media as the final recording.',
  );
  return { ok: true, filePath, bytes: (await stat(filePath)).size, directPublish: true };
};

/** The part file is deleted next. After a power cut, one of the two must be on the disk. */
const flushToDisk = async (path: string): Promise<void> => {
  const file = await open(path, 'r+');
  await file.sync().finally(() => file.close());
};

type Listening = { ffmpegPath: string; timeoutMs: number; stop?: AbortSignal };

/** Timestamps can hide seconds of missing or surplus sound. So the sound is decoded and measured. */
const isInStep = async (path: string, report: ProbeReport, { ffmpegPath, timeoutMs, stop }: Listening) => {
  const heard = await heardSeconds(path, ffmpegPath, timeoutMs, stop);
  return Math.abs(heard - streamSeconds(report, 'audio')) <= OUT_OF_STEP_SECONDS;
};

/** Returns the duration in the file's header. */
const proveMp4 = async (path: string, duration: number, report: ProbeReport, listening: Listening): Promise<number> => {
  const inspection = await inspectFinalizedMp4(path);
  if (!inspection.ok) throw new Error(inspection.message);
  if (Math.abs(inspection.durationSeconds - duration) > Math.max(0.1, duration / 100))
    throw new Error('The finalized MP4 movie header duration does not match its playable media timeline.');
  await verifyRecordingSeek(path, listening.ffmpegPath, streamSeconds(report, 'video'), listening.stop);
  if (!(await isInStep(path, report, listening)))
    throw new Error('The sound of the finalized recording is out of sync with its picture.');
  return inspection.durationSeconds;
};

const remuxAndProve = async (recorded: Recorded, output: string, tools: MediaTools, { log, stop }: Finalizing) => {
  const { ffmpegPath, ffprobePath } = tools;
  const expected = { ...recorded, durationSeconds: wallClockSeconds(recorded) };
  const extraMs = Math.round(expected.durationSeconds * PROBE_MS_PER_SECOND);
  const input = await probeRecording(recorded.partPath, ffprobePath, { extraMs, stop });

  const timeoutMs = finalizeTimeoutMs(Math.max(expected.durationSeconds, mediaDuration(input) ?? 0));
  const listening = { ffmpegPath, timeoutMs, stop };
  const sound = streamOf(input, 'audio')?.codec_name;
  const convertsSound =
    sound !== undefined && !(sound === 'aac' && (await isInStep(recorded.partPath, input, listening)));
  const given = buildRecordingFinalizeArgs(recorded, output, convertsSound);
  const remux = await runProcess(ffmpegPath, given, { timeoutMs, stop, output });
  if (remux.code !== 0) throw new Error(`FFmpeg could not finalize the recording: ${failureDetail(remux)}`);
  const bytes = await stat(output).then(
    ({ size }) => size,
    () => 0,
  );
  if (bytes === 0) throw new Error('FFmpeg did not create a valid recording file.');

  const report = await probeRecording(output, ffprobePath, { stop });
  const validation = validateFinalizedRecording(input, report, expected);
  if (!validation.ok) throw new Error(validation.message);
  const { duration, warnings } = validation;
  const seekVerified = recorded.format === 'mp4';
  const containerDurationSeconds = seekVerified ? await proveMp4(output, duration, report, listening) : undefined;
  for (const warning of warnings) log.warn('recording', `finalized recording diagnostic: ${warning}`);
  return { bytes, durationSeconds: duration, seekVerified, containerDurationSeconds, warnings };
};

/**
 * Turns a part file into the finished file: its time starts at 0, its index is at the front, and its tags are written.
 * The part file is deleted only after the result has passed all checks.
 */
export const finalizeMp4Recording = async (recorded: Recorded, given: Finalizing): Promise<FinishedRecording> => {
  const output = recordingFinalizingPath(recorded.filePath);
  await discard(output);
  const tools = given.findMediaTools();
  if (!tools) return publishPlayablePart(recorded, given.log);
  try {
    const proved = await remuxAndProve(recorded, output, tools, given);
    await flushToDisk(output);
    const filePath = await moveToFreeName(output, recorded.filePath, recorded.format);
    await discard(recorded.partPath);
    return { ok: true, filePath, ...proved };
  } catch (error) {
    await discard(output);
    if (codeOf(error) === 'ENOENT') return publishPlayablePart(recorded, given.log);
    throw error;
  }
};
