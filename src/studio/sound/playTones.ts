type Tones = {
  tones: readonly { hertz: number; afterSec: number }[];
  /** The loudest that each gets. */
  volume: number;
  /** Without an id, the system's own output. */
  outputId: string;
};

const EACH_LASTS_SEC = 0.5;

/**
 * Short tones for the operator alone, beside everything that the Studio plays and sends. They fail when their output is
 * away: on another one the room would hear them, and the microphone with it.
 */
export const playTones = async ({ tones, volume, outputId }: Tones): Promise<void> => {
  const context = new AudioContext() as AudioContext & { setSinkId?: (sinkId: string) => Promise<void> };
  if (outputId)
    await context.setSinkId?.(outputId).catch((error) => {
      void context.close();
      throw error;
    });
  const begin = context.currentTime + 0.05;
  for (const { hertz, afterSec } of tones) {
    const at = begin + afterSec;
    const tone = new OscillatorNode(context, { frequency: hertz });
    const level = new GainNode(context, { gain: 0 });
    level.gain.setValueAtTime(0, at);
    level.gain.linearRampToValueAtTime(volume, at + 0.02);
    level.gain.exponentialRampToValueAtTime(0.0001, at + EACH_LASTS_SEC);
    tone.connect(level).connect(context.destination);
    tone.start(at);
    tone.stop(at + EACH_LASTS_SEC);
  }
  const lastsSec = Math.max(...tones.map(({ afterSec }) => afterSec)) + EACH_LASTS_SEC;
  setTimeout(() => void context.close(), (lastsSec + EACH_LASTS_SEC) * 1000);
};
