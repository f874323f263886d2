import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { RECORDED_RATE } from './soundServer';
import type { Computer } from './studio';

/** Each recording of this length holds the same words. */
export const SPEECH_SECONDS = 3;
const WORDS = 'Good evening and welcome to our show.';

/** The voices of FFmpeg. */
type Voice = 'awb' | 'rms' | 'slt';

/**
 * Somebody who says the same again and again. Tones cannot take the place of speech where a microphone is processed: a
 * steady tone is removed as noise.
 */
export const recordSpeech = ({ home }: Pick<Computer, 'home'>, voice: Voice, times: number): string => {
  const [once, file] = [join(home, `${voice}-once.wav`), join(home, `${voice}.wav`)];
  const said = `flite=text='${WORDS}':voice=${voice},apad=whole_dur=${SPEECH_SECONDS}`;
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', said, '-ar', String(RECORDED_RATE), once]);
  execFileSync('sox', [once, file, 'gain', '-n', '-4', 'repeat', String(times - 1)]);
  return file;
};

/** The root mean square, in decibels of full scale. */
export const loudnessDb = (samples: Float32Array): number =>
  10 * Math.log10(samples.reduce((sum, sample) => sum + sample * sample, 1e-12) / samples.length);
