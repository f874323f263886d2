import type { ChildProcess } from 'node:child_process';
import { startChild } from '../processes/children';
import { parseServed, processOf } from './served';
import { askSoundServer, followSoundServer, oneAtATime } from './soundServer';

const AGAIN_AFTER_MS = 1000;
/** Two channels of 32 bits. */
const FRAME_BYTES = 8;

type PlayingStream = { index: number; processId: number };

/** Streams without a process belong to the server itself. They only pass on sound that a program has already played. */
export const parsePlayingStreams = (listed: string): PlayingStream[] => {
  const served = parseServed(listed);
  return served
    .filter(({ kind }) => kind === 'Sink Input')
    .map((stream) => ({ index: stream.index, processId: processOf(stream, served) }))
    .filter(({ processId }) => processId > 0);
};

type Listener = {
  rate: number;
  isWanted: (processId: number) => boolean;
  /** Whole stereo frames of 32-bit floats. */
  onSamples: (stream: number, samples: Uint8Array) => void;
  onEnded: (stream: number) => void;
  onServerLost: () => void;
};

/**
 * Captures the sound of programs until this process ends. Each stream is recorded separately, on whatever output it
 * plays. The monitor of an output would be simpler, but would include sound that must be left out.
 */
export const listenToPrograms = ({ rate, isWanted, onSamples, onEnded, onServerLost }: Listener) => {
  const recorders = new Map<number, ChildProcess>();

  const record = (index: number) => {
    const format = ['--format=float32le', '--channels=2', `--rate=${rate}`, '--latency-msec=10'];
    // When the stream ends, PipeWire would let its recorder go on with the default microphone. Older versions know only
    // the first of these properties.
    const onlyThis = ['--property=node.dont-reconnect=true', '--property=node.dont-fallback=true'];
    const given = [`--monitor-stream=${index}`, ...onlyThis, '--client-name=VarNelo Studio', ...format];
    const recorder = startChild('parec', given, { stdio: ['ignore', 'pipe', 'ignore'] });
    recorders.set(index, recorder);
    let rest: Buffer = Buffer.alloc(0);
    recorder.stdout?.on('data', (part: Buffer) => {
      const bytes = rest.length > 0 ? Buffer.concat([rest, part]) : part;
      const whole = bytes.length - (bytes.length % FRAME_BYTES);
      rest = bytes.subarray(whole);
      if (whole > 0) onSamples(index, bytes.subarray(0, whole));
    });
    recorder.on('close', () => {
      recorders.delete(index);
      onEnded(index);
      // The server also ends a recorder when its stream has only moved to another output.
      setTimeout(look, AGAIN_AFTER_MS / 10);
    });
  };

  const look = oneAtATime(async () => {
    const playing = await askSoundServer('list').then(parsePlayingStreams, () => undefined);
    if (!playing) return;
    const wanted = playing.filter(({ processId }) => isWanted(processId)).map(({ index }) => index);
    for (const index of wanted) if (!recorders.has(index)) record(index);
    for (const [index, recorder] of recorders) if (!wanted.includes(index)) recorder.kill();
  });

  followSoundServer({ news: /'(new|remove)' on sink-input #/, heard: look, lost: onServerLost });
  void look();
  // Streams that began before the subscription was active are not reported.
  setTimeout(look, AGAIN_AFTER_MS);
  /** Call it after `isWanted` has changed. */
  return { lookAgain: () => void look() };
};
