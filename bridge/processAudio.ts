import { type Result, shapedCall } from './declaration';
import { text } from './shapes';

/** The source that stands for everything that the computer plays except the Studio itself. */
export const WHOLE_COMPUTER = 'computer';

/** `address`: the socket, for one reader, on which the helper sends the sound. `pid`: the program of a window. */
export type OpenedProcessAudio = Result<{ address: string; pid?: number }>;

export const PROCESS_AUDIO_RATE = 48_000;
const HEAD_BYTES = 4;

/** One message: the number of a playing stream, then its stereo samples. One without samples ends the stream. */
export const writeProcessAudio = (stream: number, samples: Uint8Array = new Uint8Array()): Uint8Array => {
  const message = new Uint8Array(HEAD_BYTES + samples.length);
  new DataView(message.buffer).setUint32(0, stream, true);
  message.set(samples, HEAD_BYTES);
  return message;
};

export const readProcessAudio = (message: ArrayBuffer) => ({
  stream: new DataView(message).getUint32(0, true),
  samples: new Float32Array(message, HEAD_BYTES),
});

const processAudioSource = (id: string, sourceId: string) => ({
  id: text(id, 80),
  sourceId: text(sourceId, 64),
});
const processAudioId = (id: string) => ({ id: text(id, 80) });

export const processAudio = {
  domain: 'process-audio',
  members: {
    open: shapedCall<[id: string, sourceId: string], { id: string; sourceId: string }, OpenedProcessAudio>(
      processAudioSource,
    ),
    close: shapedCall<[id: string], { id: string }, { ok: boolean }>(processAudioId),
  },
};
