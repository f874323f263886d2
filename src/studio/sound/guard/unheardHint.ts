import type { UnheardVoice } from './unheardVoice';

const SPEECH_THRESHOLD = 0.018;
const SPEECH_SUSTAIN_MS = 1200;
/** After the last word, so that there is time to read the hint and to press its key. */
const STAYS_MS = 8000;
const RESTS_MS = 10_000;

type Heard = UnheardVoice & { level: number };

/** Turns the voice that nobody hears, measured once a second, into a hint that can be read and answered. */
export const createUnheardHint = (isStillUnheard: (voice: UnheardVoice) => boolean) => {
  let shown: UnheardVoice | null = null;
  let speaksSince: number | undefined;
  let spokeAt = 0;
  let quietUntil = Number.NEGATIVE_INFINITY;

  return (voice: Heard | undefined, now: number): UnheardVoice | null => {
    const speaks = voice !== undefined && voice.level > SPEECH_THRESHOLD;
    speaksSince = speaks ? (speaksSince ?? now) : undefined;
    if (speaks) spokeAt = now;
    if (shown && !isStillUnheard(shown)) {
      shown = null;
      quietUntil = now;
    } else if (shown && now - spokeAt >= STAYS_MS) {
      shown = null;
      quietUntil = now + RESTS_MS;
    }
    const isDue = speaksSince !== undefined && now >= quietUntil && now - speaksSince >= SPEECH_SUSTAIN_MS;
    if (!shown && voice && isDue) shown = { channel: voice.channel, because: voice.because };
    return shown;
  };
};
