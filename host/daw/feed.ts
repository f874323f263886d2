import type { SoundReader } from '../sound/soundSocket';
import { createPace } from './pace';
import type { Ring, RingHead } from './ring';

let lastStream = 0;

/** Sends one generation of a ring to a reader. A generation has one sample rate. */
const createStream = (reader: Pick<SoundReader, 'send' | 'endStream'>, rate: number) => {
  const id = ++lastStream;
  const pace = createPace();
  let waiting: Uint8Array[] = [];
  return {
    /** True while the sound arrives too fast to be heard. */
    take: (samples: Uint8Array | undefined, frames: number, nowMs: number): boolean => {
      const verdict = pace((frames * 1000) / rate, nowMs);
      if (samples) waiting.push(samples);
      if (verdict === 'wait') return false;
      if (verdict === 'heard') for (const part of waiting) reader.send(id, rate, part);
      waiting = [];
      return verdict === 'too fast';
    },
    /**
     * Drops the sound that was still being judged when the DAW stopped. It is the end of an export, or too short to be
     * missed.
     */
    forget: () => {
      waiting = [];
    },
    end: () => reader.endStream(id),
  };
};

/** Sends new sound from a plug-in to a reader. Call `pump` every few milliseconds. */
export const createFeed = (ring: Pick<Ring, 'frames' | 'read'>, reader: Pick<SoundReader, 'send' | 'endStream'>) => {
  let stream: ReturnType<typeof createStream> | undefined;
  let generation = 0;
  let position: number | undefined;

  const bring = (until: number, nowMs: number): boolean => {
    const from = position ?? until;
    position = until;
    // At most half the ring is read at once. Otherwise the plug-in might overwrite it meanwhile.
    const isLost = until < from || until - from > ring.frames / 2;
    const frames = isLost ? 0 : until - from;
    return stream?.take(frames > 0 ? ring.read(from, frames) : undefined, frames, nowMs) ?? false;
  };

  return {
    /** True while the DAW produces sound that cannot be heard. */
    pump: (head: RingHead, nowMs: number): boolean => {
      if (head.generation !== generation) {
        if (position !== undefined && position < head.firstFrame) bring(head.firstFrame, nowMs);
        stream?.end();
        stream = createStream(reader, head.rate);
        // A reader that joins in the middle of a generation starts with the next sound.
        if (generation > 0) position = head.firstFrame;
        generation = head.generation;
      }
      if (!head.isPlaying) {
        position = head.written;
        stream?.forget();
      }
      return bring(head.written, nowMs);
    },
  };
};
