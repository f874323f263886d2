/*
 * Produces stereo sound, from a tone or a decoded file, and hands it out in blocks of 512 frames
 * to the ring and, while playing, to the speakers too. `run` compares the time passed with the
 * frames made, so several blocks in one tick make up for a late timer. `play` stops one run before
 * it starts the next, since they share one timer and one speaker process. A run opens its music
 * for one rate, which is why `setRate` starts playing anew.
 */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import type { createRing } from './ring';

const BLOCK_FRAMES = 512;
const PLAYS_EVERY_MS = 5;
const EXPORTED_SECONDS = 60;
const TIMES_FASTER = 20;
const LARGEST_SONG = 2 ** 30;

/** Gives the next frames of the music, at a rate that does not change. */
type Music = (frames: number) => Float32Array;

const tone =
  (hertz: number) =>
  (rate: number): Music => {
    let made = 0;
    return (frames) => {
      const samples = new Float32Array(frames * 2);
      // Two samples make one frame: `at` 6 and 7 both give frame 3, so left and right are equal.
      for (let at = 0; at < samples.length; at += 1)
        samples[at] = 0.25 * Math.sin((2 * Math.PI * hertz * (made + (at >> 1))) / rate);
      made += frames;
      return samples;
    };
  };

const song =
  (file: string) =>
  (rate: number): Music => {
    const format = ['-f', 'f32le', '-ac', '2', '-ar', String(rate), '-'];
    const { stdout } = spawnSync('ffmpeg', ['-v', 'error', '-i', file, ...format], { maxBuffer: LARGEST_SONG });
    if (!stdout?.length) throw new Error(`${file} has no sound that FFmpeg can read.`);
    // The copy starts at offset 0 of a buffer of its own; a Float32Array needs an offset divisible
    // by four.
    const samples = new Float32Array(new Uint8Array(stdout).buffer);
    let at = 0;
    return (frames) => {
      // Starts over when less than a whole block is left, so the last frames of a song may be
      // skipped.
      if (at + frames * 2 > samples.length) at = 0;
      at += frames * 2;
      return samples.subarray(at - frames * 2, at);
    };
  };

/** Plays like a DAW: block by block, into the plug-in's ring buffer and through the speakers. */
export const createPlayer = (ring: ReturnType<typeof createRing>, given: string) => {
  const open = Number(given) > 0 ? tone(Number(given)) : song(given);
  let rate = 48_000;
  let speakers: ChildProcess | undefined;
  let timer: NodeJS.Timeout | undefined;

  const run = (timesFaster: number, play: (samples: Float32Array) => void) => {
    // Opened before the clock starts, because the time spent decoding a song must not count as
    // frames due.
    const music = open(rate);
    ring.begin(rate);
    const startedAt = performance.now();
    let made = 0;
    timer = setInterval(() => {
      // At 48000 Hz and normal speed, 100 ms make 4800 frames due: nine blocks, 4608 frames, go
      // out and the rest waits for a later tick.
      const due = ((performance.now() - startedAt) / 1000) * rate * timesFaster;
      for (; made + BLOCK_FRAMES <= due; made += BLOCK_FRAMES) {
        const samples = music(BLOCK_FRAMES);
        ring.write(samples);
        play(samples);
      }
    }, PLAYS_EVERY_MS);
  };

  const stop = (): void => {
    clearInterval(timer);
    speakers?.kill();
    speakers = undefined;
    ring.stop();
  };

  const play = (): void => {
    stop();
    const format = ['--format=float32le', '--channels=2', `--rate=${rate}`, '--latency-msec=50'];
    speakers = spawn('pacat', format, { stdio: ['pipe', 'ignore', 'ignore'] });
    // Without a sound server, only the Studio hears it.
    speakers.on('error', () => {});
    speakers.stdin?.on('error', () => {});
    const { stdin } = speakers;
    run(1, (samples) => {
      // `slice` copies this block alone; the `buffer` behind a song's block is the whole song.
      if (stdin?.writable) stdin.write(new Uint8Array(samples.slice().buffer));
    });
  };

  return {
    play,
    stop,
    setRate: (hertz: number): void => {
      // The negation also refuses NaN, which `Number` makes of text that is no number.
      if (!(hertz >= 8000 && hertz <= 192_000)) throw new Error('Enter a rate from 8000 to 192000.');
      rate = hertz;
      play();
    },
    /** Plays a minute of music in a few seconds, like an export that is not meant to be heard. */
    export: async (): Promise<void> => {
      stop();
      run(TIMES_FASTER, () => {});
      // 60 seconds of music at 20 times the speed take 3000 ms.
      await new Promise((done) => setTimeout(done, (EXPORTED_SECONDS * 1000) / TIMES_FASTER));
      stop();
    },
  };
};
