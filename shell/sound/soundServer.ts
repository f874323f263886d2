/** The computer's sound server, PulseAudio or whatever speaks its protocol, through its own tools. */

import { type ChildProcess, execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { startChild } from '../children';

const ANSWER_WITHIN_MS = 3000;
const AGAIN_AFTER_MS = 1000;
const NO_SERVER_AGAIN_AFTER_MS = 5000;
/** Two sides of 32 bits. */
const FRAME_BYTES = 8;

/** What it prints is translated. */
const untranslated = () => ({ ...process.env, LC_ALL: 'C.UTF-8' });

export const soundServerList = async (...what: string[]): Promise<string> =>
  (await promisify(execFile)('pactl', ['list', ...what], { timeout: ANSWER_WITHIN_MS, env: untranslated() })).stdout;

export const hasSoundServer = (): Promise<boolean> =>
  soundServerList('short', 'sinks').then(
    () => true,
    () => false,
  );

/** Calls back for such news until this process ends. A server that starts later, or anew, is followed too. */
const followSoundServer = (news: RegExp, heard: () => void): void => {
  const subscriber = startChild('pactl', ['subscribe'], { stdio: ['ignore', 'pipe', 'ignore'], env: untranslated() });
  subscriber.stdout?.on('data', (lines: Buffer) => news.test(lines.toString()) && heard());
  subscriber.on('close', () => setTimeout(resubscribe, NO_SERVER_AGAIN_AFTER_MS).unref());
  const resubscribe = async () => {
    followSoundServer(news, heard);
    if (await hasSoundServer()) heard();
  };
};

/** The browser notices only sound cards that come and go: no wireless headset, and no virtual device. */
export const watchSoundDevices = (changed: () => void): void =>
  followSoundServer(/'(new|remove)' on (source|sink) #/, changed);

type PlayingStream = { index: number; processId: number };

/** A stream of no program is the server's own plumbing, which only hands on what a program has played already. */
export const parsePlayingStreams = (sinkInputs: string): PlayingStream[] =>
  sinkInputs.split(/^Sink Input #/m).flatMap((entry) => {
    const processId = /^\t\tapplication\.process\.id = "(\d+)"$/m.exec(entry)?.[1];
    return processId ? { index: Number.parseInt(entry, 10), processId: Number(processId) } : [];
  });

type Listener = {
  rate: number;
  isWanted: (processId: number) => boolean;
  /** Whole stereo frames of 32-bit floats. */
  onSamples: (stream: number, samples: Uint8Array) => void;
  onEnded: (stream: number) => void;
};

/**
 * Hears what programs play, each stream by itself and on whichever output, until this process ends. The monitor of an
 * output would be simpler, but it also holds what must be left out.
 */
export const listenToPrograms = ({ rate, isWanted, onSamples, onEnded }: Listener): void => {
  const recorders = new Map<number, ChildProcess>();
  let isLooking = false;
  let mustLookAgain = false;

  const record = (index: number) => {
    const format = ['--format=float32le', '--channels=2', `--rate=${rate}`, '--latency-msec=10'];
    const recorder = startChild('parec', [`--monitor-stream=${index}`, '--client-name=VarNelo Vero', ...format], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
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
      // The server also ends a recorder whose stream has only moved to another output.
      setTimeout(look, AGAIN_AFTER_MS / 10);
    });
  };

  const look = async () => {
    mustLookAgain = isLooking;
    if (isLooking) return;
    isLooking = true;
    const playing = await soundServerList('sink-inputs').then(parsePlayingStreams, () => undefined);
    for (const { index, processId } of playing ?? []) if (!recorders.has(index) && isWanted(processId)) record(index);
    for (const [index, recorder] of recorders) if (playing?.every((stream) => stream.index !== index)) recorder.kill();
    isLooking = false;
    if (mustLookAgain) void look();
  };

  followSoundServer(/'(new|remove)' on sink-input #/, look);
  void look();
  // What began to play before the subscription held is in no news.
  setTimeout(look, AGAIN_AFTER_MS);
};
