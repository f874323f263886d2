import type { SoundReader } from '../sound/soundSocket';
import { createPace } from './pace';
import type { Ring, RingHead } from './ring';

let lastStream = 0;

/** One generation of a ring, which keeps its rate, on its way to a reader. */
const createStream = (reader: Pick<SoundReader, 'send' | 'endStream'>, rate: number) => {
  const id = ++lastStream;
  const pace = createPace();
  let waiting: Uint8Array[] = [];
  return {
    /** True while what comes cannot be heard, as it comes too fast. */
    take: (samples: Uint8Array | undefined, frames: number, nowMs: number): boolean => {
      const verdict = pace((frames * 1000) / rate, nowMs);
      if (samples) waiting.push(samples);
      if (verdict === 'wait') return false;
      if (verdict === 'heard') for (const part of waiting) reader.send(id, rate, part);
      waiting = [];
      return verdict === 'too fast';
    },
    /** What was still on trial when the DAW stopped is the end of an export, or too short to be missed. */
    forget: () => {
      waiting = [];
    },
    end: () => reader.endStream(id),
  };
};

/** Brings to a reader what a plug-in writes from now on. It is called every few milliseconds. */
export const createFeed = (ring: Pick<Ring, 'frames' | 'read'>, reader: Pick<SoundReader, 'send' | 'endStream'>) => {
  let stream: ReturnType<typeof createStream> | undefined;
  let generation = 0;
  let position: number | undefined;

  const bring = (until: number, nowMs: number): boolean => {
    const from = position ?? until;
    position = until;
    // With half of the ring in between, the plug-in is not about to write over what is being read.
    const isLost = until < from || until - from > ring.frames / 2;
    const frames = isLost ? 0 : until - from;
    return stream?.take(frames > 0 ? ring.read(from, frames) : undefined, frames, nowMs) ?? false;
  };

  return {
    /** True while the DAW makes sound that cannot be heard. */
    pump: (head: RingHead, nowMs: number): boolean => {
      if (head.generation !== generation) {
        if (position !== undefined && position < head.firstFrame) bring(head.firstFrame, nowMs);
        stream?.end();
        stream = createStream(reader, head.rate);
        // Who comes in the middle of a generation hears what comes next.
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
