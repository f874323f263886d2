import { messageOf } from '../../../bridge/reading';
import type { OutputQuality } from '../scenes';
import { outputSize } from './programStream';

/** If the browser has no AAC encoder, the host converts the sound when it finishes the file. */
const MP4_TYPES = ['video/mp4;codecs=avc1.42E01E,mp4a.40.2', 'video/mp4;codecs=avc1.42E01E,opus'];
const RECORDER_MIME_TYPES = [...MP4_TYPES, 'video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm'];

/** A fragment ends at each key frame. So a crash costs this much at most, and a clip begins this exactly. */
const KEY_FRAME_EVERY_MS = 1000;
/** Half a fragment. With the full length, a fragment that is ready slightly early would wait for the next one. */
const CHUNK_EVERY_MS = 500;

export type RecorderClass = typeof MediaRecorder;
export type Recorder = { recorder: MediaRecorder; mimeType: string };
type Bitrates = { videoBitrate: number; audioBitrate: number };

const optionsOf = (mimeType: string, { videoBitrate, audioBitrate }: Bitrates) => ({
  mimeType,
  videoBitsPerSecond: Math.max(1000, videoBitrate || 4000) * 1000,
  audioBitsPerSecond: Math.max(64, audioBitrate || 160) * 1000,
  videoKeyFrameIntervalDuration: KEY_FRAME_EVERY_MS,
});

/** Two recorders with the same format can replace each other. */
export const formatOf = (mimeType: string, quality: OutputQuality): string =>
  JSON.stringify([outputSize(quality), optionsOf(mimeType, quality)]);

export const createMp4Recorder = (stream: MediaStream, bitrates: Bitrates, Class: RecorderClass): Recorder => {
  const mimeType = MP4_TYPES.find((type) => Class.isTypeSupported(type));
  if (!mimeType) throw new Error('This computer cannot record MP4 files.');
  try {
    return { recorder: new Class(stream, optionsOf(mimeType, bitrates)), mimeType };
  } catch (error) {
    throw new Error(`MP4 recording could not start: ${messageOf(error, 'encoder rejected it')}`);
  }
};

export const createMediaRecorderWithFallback = (
  stream: MediaStream,
  bitrates: Bitrates,
  Class: RecorderClass,
): Recorder => {
  const refusals: string[] = [];
  for (const mimeType of RECORDER_MIME_TYPES.filter((type) => Class.isTypeSupported(type))) {
    try {
      return { recorder: new Class(stream, optionsOf(mimeType, bitrates)), mimeType };
    } catch (error) {
      refusals.push(`${mimeType}: ${messageOf(error, 'constructor rejected it')}`);
    }
  }
  throw new Error(
    `No supported recording format is available${refusals.length > 0 ? ` (${refusals.join('; ')})` : ''}.`,
  );
};

type Listeners = {
  onChunk: (chunk: Uint8Array) => void;
  /** The recorder has stopped by itself, or a chunk was lost, after which the rest would be unreadable. */
  onBroken: () => void;
};

/**
 * Starts a recorder and passes on its chunks in order. Returns the function that stops it and waits for the last chunk.
 */
export const runRecorder = (recorder: MediaRecorder, { onChunk, onBroken }: Listeners): (() => Promise<void>) => {
  let queue = Promise.resolve();
  let isOver = false;
  const breakOff = () => {
    if (!isOver) onBroken();
    isOver = true;
  };

  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size === 0) return;
    queue = queue.then(async () => onChunk(new Uint8Array(await data.arrayBuffer())));
    queue.catch(breakOff);
  });
  // The recorder sends its last chunk before this event, even after an error.
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  stopped.then(breakOff);
  recorder.start(CHUNK_EVERY_MS);

  return async () => {
    isOver = true;
    if (recorder.state !== 'inactive') recorder.stop();
    await stopped;
    await queue.catch(() => {});
  };
};
