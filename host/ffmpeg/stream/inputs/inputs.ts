/*
 * Takes picture and sound chunks from the page and writes them to FFmpeg's pipes. Depending on
 * `inputMode`, single pictures go through the picture clock, H.264 is split into fragments that
 * can be dropped, and other streams are passed straight on. The first picture opens the sound
 * clock, which holds earlier sound until then. From that moment a timer fills gaps with repeated
 * pictures and silence, until `end` clears it. When a queue grows too long, chunks are dropped or
 * the caller is kept waiting.
 */
import type { Writable } from 'node:stream';
import type { DeliveredInput, PipeWriteResult } from '../../../../bridge/broadcast/ffmpegStream';
import { messageOf } from '../../../../bridge/reading';
import { pictureRate, type StreamRequest, soundFormat } from '../streamArguments';
import { createFragmentReader, type Fragment } from './fragments';
import { createPictureClock } from './pictureClock';
import { createPipe, type Pipe } from './pipe';
import { createSoundClock } from './soundClock';

const MOST_PICTURE_BYTES = 12 * 1024 * 1024;
const MOST_SOUND_BYTES = 4 * 1024 * 1024;
/** On a slow network, H.264 would queue up without limit, and the show would fall further and further behind. */
const LATEST_PICTURE_MS = 5000;
const FILL_EVERY_MS = 100;
/** A caller that waits for the answer sends at the pace of the pipe. */
const ANSWER_WITHIN_MS = { 'webcodecs-h264': 350, 'preview-webm': 2500 };

type Given = {
  request: StreamRequest;
  pictures: Writable | null | undefined;
  sound: Writable | null | undefined;
  now: () => number;
  onFirstPicture: () => void;
};

const DROPPED = { ok: true as const, backpressure: true, dropped: true };

/**
 * Turns the page's picture and sound into two inputs that stay in sync. Each is as long as the time that has passed.
 */
export const createInputs = ({ request, now, onFirstPicture, ...given }: Given) => {
  const pictures = given.pictures ? createPipe(given.pictures, now) : undefined;
  const sound = given.sound ? createPipe(given.sound, now) : undefined;
  const soundClock = createSoundClock({ ...soundFormat(request), write: (bytes) => sound?.write(bytes) });
  const pictureClock = createPictureClock({
    fps: pictureRate(request).inputFps,
    write: (picture) => pictures?.write(picture),
  });
  const readFragments = createFragmentReader();
  const isSingle = request.inputMode === 'preview-mjpeg' || request.inputMode === 'preview-raw';
  const count = { pictures: 0, sounds: 0, leftOut: 0, lostSoundBytes: 0 };
  let copiedMs = 0;
  // Includes dropped fragments, unlike `copiedMs`, because their pictures took up time as well.
  let arrivedMs = 0;
  let isAwaitingKeyPicture = false;
  let isOpen = false;

  /** `at` is when the first picture was taken. The sound begins there. */
  const open = (at: number) => {
    soundClock.open(at);
    if (!isOpen) onFirstPicture();
    isOpen = true;
  };
  const hasRoom = (pipe: Pipe, most: number) => pipe.queuedBytes() <= most;

  const fillTimer = setInterval(() => {
    if (!isOpen) return;
    // Only a single picture can be repeated; a continuous stream offers no whole picture to write
    // again. A queue that is already too long gets no filling, which would only add to it.
    if (isSingle && pictures?.isWritable() && hasRoom(pictures, MOST_PICTURE_BYTES)) pictureClock.fill(now());
    if (sound?.isWritable() && hasRoom(sound, MOST_SOUND_BYTES)) soundClock.fill(now());
  }, FILL_EVERY_MS);

  const showSingle = (pipe: Pipe, picture: Uint8Array): PipeWriteResult => {
    const queuedBytes = pipe.queuedBytes();
    if (!hasRoom(pipe, MOST_PICTURE_BYTES)) {
      count.leftOut += 1;
      return { ...DROPPED, queuedBytes, message: 'Dropped stale preview frame to preserve live latency.' };
    }
    open(now());
    // The clock refuses pictures that come too fast: of three at the very same moment at the
    // start, two are written and the third is left out.
    if (!pictureClock.show(picture, now())) count.leftOut += 1;
    return { ok: true, backpressure: pipe.isFull(), queuedBytes };
  };

  const passOn = (pipe: Pipe, { bytes, media }: Fragment): boolean => {
    if (media) {
      // Added before `open`, since the fragment ends about now. A first fragment of 500 ms at 1600
      // puts the start at 1100; a second one at 2050 gives 2050 - 1000 = 1050, and the sound moves
      // there.
      arrivedMs += media.durationMs;
      // A fragment is sent when its last picture is complete. The fragment with the shortest delay gives the best
      // estimate of when the first picture was taken.
      open(now() - arrivedMs);
      // Once a fragment is missing, the following ones cannot be decoded properly until a key
      // picture comes. While the pipe is too far behind, even a key picture is dropped, because
      // this test comes first.
      if (pipe.behindMs() > LATEST_PICTURE_MS) isAwaitingKeyPicture = true;
      else if (media.beginsWithKeyPicture) isAwaitingKeyPicture = false;
      if (isAwaitingKeyPicture) {
        count.leftOut += 1;
        return false;
      }
      copiedMs += media.durationMs;
    }
    // The beginning of the file has no `media` and so is never dropped. FFmpeg could not read the
    // fragments without it.
    pipe.write(bytes);
    return true;
  };

  const writeStream = async (pipe: Pipe, chunk: Uint8Array): Promise<PipeWriteResult> => {
    const isCopied = request.inputMode === 'webcodecs-h264';
    const queuedBytes = pipe.queuedBytes();
    // Handles all fragments of the chunk without a pause, so concurrent calls cannot mix their
    // bytes. A chunk that completes no fragment gives an empty list and is not reported as
    // dropped.
    const passed = (isCopied ? readFragments(chunk) : [{ bytes: Buffer.from(chunk) }]).map((one) => passOn(pipe, one));
    // H.264 is opened in `passOn`, where the durations give a better time than the arrival.
    if (!isCopied) open(now());
    if (passed.includes(false))
      return { ...DROPPED, queuedBytes, message: 'Dropped stale H.264 fragments to preserve live latency.' };
    if (!pipe.isFull()) return { ok: true, backpressure: false, queuedBytes };
    const isDrained = await pipe.drained(ANSWER_WITHIN_MS[isCopied ? 'webcodecs-h264' : 'preview-webm']);
    const message = isDrained ? 'Video pipe drained.' : 'FFmpeg video pipe stayed saturated.';
    return { ok: true, backpressure: !isDrained, queuedBytes, message };
  };

  return {
    writePicture: async (chunk: Uint8Array): Promise<PipeWriteResult> => {
      if (!pictures?.isWritable()) return { ok: false, message: 'FFmpeg video pipe is not writable.' };
      if (chunk.byteLength === 0) return { ok: true, message: 'Empty video chunk skipped.' };
      count.pictures += 1;
      try {
        // `await` keeps a rejection inside this `try`, so the fragment reader's error about data
        // that is not MP4 becomes an answer.
        return isSingle ? showSingle(pictures, chunk) : await writeStream(pictures, chunk);
      } catch (failure) {
        return { ok: false, message: messageOf(failure, 'Failed to write encoded video chunk to FFmpeg.') };
      }
    },
    writeSound: (chunk: Uint8Array): PipeWriteResult => {
      if (!sound?.isWritable()) return { ok: false, message: 'FFmpeg audio pipe is not writable.' };
      if (chunk.byteLength === 0) return { ok: true, message: 'Empty audio chunk skipped.' };
      const queuedBytes = sound.queuedBytes();
      // The sound clock never hears of a chunk dropped here, so it finds that time missing and can
      // fill it with silence later.
      if (!hasRoom(sound, MOST_SOUND_BYTES)) {
        count.lostSoundBytes += chunk.byteLength;
        return { ...DROPPED, queuedBytes, message: 'Dropped stale audio chunk to preserve live latency.' };
      }
      count.sounds += 1;
      if (soundClock.hear(chunk, now())) return { ok: true, backpressure: sound.isFull(), queuedBytes };
      const message = 'Holding pre-video PCM: the audio timeline opens with the first video frame.';
      return { ok: true, barrierHeld: true, message };
    },
    endPictures: () => pictures?.end(),
    endSound: () => sound?.end(),
    // For single pictures, the delivered time follows from their number, repeats included: 90 at
    // 30 per second are 3000 ms. For H.264 it is the length of the fragments that were passed on.
    delivered: (): DeliveredInput => ({
      previewQueuedBytes: pictures?.queuedBytes() ?? 0,
      previewBehindMs: Math.round(pictures?.behindMs() ?? 0),
      previewChunksWritten: count.pictures,
      audioChunksWritten: count.sounds,
      deliveredInputAudioPtsMs: Math.round(soundClock.writtenMs()),
      deliveredInputVideoPtsMs: Math.round(
        isSingle ? (pictureClock.written() * 1000) / pictureRate(request).inputFps : copiedMs,
      ),
      avAudioBytesDropped: count.lostSoundBytes,
      avVideoFramesDropped: count.leftOut,
    }),
    end: () => {
      clearInterval(fillTimer);
      sound?.end();
      pictures?.end();
    },
  };
};
export type Inputs = ReturnType<typeof createInputs>;
