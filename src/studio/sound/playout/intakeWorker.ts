/**
 * Writes the samples of devices and other programs into ring buffers, outside the page's thread. It leaves hardly any
 * garbage: if the collector pauses this thread for longer than the margin, every channel drops out.
 */

import { readSound } from '../../../../bridge/devices/soundMessages';
import { freeBuffer } from '../../../freeBuffer';
import type { FromIntake, ToIntake, ToProcessor } from './messages';
import { createRingMemory, endRing, type Ring, viewRing, writeToRing } from './ring';
import { buildKaiserSincTable, type SincTable } from './sincTable';

/**
 * The tracks of one DAW arrive on separate sockets. They get a common arrival time if they are this close, so that they
 * stay in sync.
 */
const TOGETHER_MS = 3;
let arrivedAtMs = 0;
const arrivalTime = (): number => {
  const nowMs = Date.now();
  if (Math.abs(nowMs - arrivedAtMs) >= TOGETHER_MS) arrivedAtMs = nowMs;
  return arrivedAtMs;
};

const tables = new Map<number, SincTable>();
const closers = new Map<number, () => void>();

/** The ring buffers of one input, by stream number. */
const createStreams = (port: MessagePort, outputRate: number) => {
  const rings = new Map<number, Ring>();
  const tell = (message: ToProcessor) => port.postMessage(message);
  const open = (stream: number, inputRate: number): Ring => {
    const table = tables.get(inputRate) ?? buildKaiserSincTable(inputRate, outputRate);
    tables.set(inputRate, table);
    const memory = createRingMemory();
    const ring = viewRing(memory);
    rings.set(stream, ring);
    tell({ memory, table, inputRate });
    return ring;
  };
  const end = (stream: number) => {
    const ring = rings.get(stream);
    if (ring) endRing(ring);
    rings.delete(stream);
  };
  return {
    write: (stream: number, rate: number, samples: Float32Array) =>
      writeToRing(rings.get(stream) ?? open(stream, rate), samples, arrivalTime()),
    end,
    endAll: () => {
      for (const stream of rings.keys()) end(stream);
      tell('end');
    },
  };
};
type Streams = ReturnType<typeof createStreams>;

/**
 * Returns a function that turns a block into stereo. Mono is heard on both sides; only the first two of several
 * channels are used. The samples are valid until the next call.
 */
const createStereoReader = () => {
  let plane = new Float32Array();
  let stereo = new Float32Array();
  return (data: AudioData): Float32Array => {
    const frames = data.numberOfFrames;
    if (plane.length < frames) {
      plane = new Float32Array(frames);
      stereo = new Float32Array(frames * 2);
    }
    for (const side of [0, 1]) {
      data.copyTo(plane, { planeIndex: Math.min(side, data.numberOfChannels - 1), format: 'f32-planar' });
      for (let frame = 0; frame < frames; frame += 1) stereo[frame * 2 + side] = plane[frame] as number;
    }
    return stereo.subarray(0, frames * 2);
  };
};

const readTrack = async (frames: ReadableStream<AudioData>, streams: Streams, closed: AbortSignal) => {
  const stereoOf = createStereoReader();
  const write = (data: AudioData) => {
    // If a device changes its rate, a new stream starts.
    streams.write(data.sampleRate, data.sampleRate, stereoOf(data));
    data.close();
  };
  await frames.pipeTo(new WritableStream({ write }), { signal: closed }).catch(() => {});
};

const readSocket = (address: string, streams: Streams, closed: AbortSignal) =>
  new Promise<unknown>((resolve) => {
    const socket = new WebSocket(address);
    socket.binaryType = 'arraybuffer';
    socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      const { stream, rate, samples } = readSound(data);
      if (samples.length > 0) streams.write(stream, rate, samples);
      else streams.end(stream);
      freeBuffer(data);
    };
    socket.onclose = resolve;
    closed.addEventListener('abort', () => socket.close());
  });

addEventListener('message', async ({ data }: MessageEvent<ToIntake>) => {
  if (data.kind === 'close') return closers.get(data.id)?.();
  const { id, origin, port, outputRate } = data;
  const streams = createStreams(port, outputRate);
  const closing = new AbortController();
  closers.set(id, () => closing.abort());
  await ('frames' in origin
    ? readTrack(origin.frames, streams, closing.signal)
    : readSocket(origin.address, streams, closing.signal));
  closers.delete(id);
  streams.endAll();
  postMessage({ endedId: id } satisfies FromIntake);
});
