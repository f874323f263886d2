/*
 * Plays two tones on the chosen output, the second 0.22 seconds later.
 */
import { playTones } from '../sound';

const TONES = [
  { hertz: 660, afterSec: 0 },
  { hertz: 880, afterSec: 0.22 },
];

export const playOutputTestTone = (outputId: string): Promise<void> =>
  playTones({ tones: TONES, volume: 0.25, outputId });
