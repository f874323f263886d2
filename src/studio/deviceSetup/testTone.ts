const TONES = [
  { hertz: 660, afterSec: 0 },
  { hertz: 880, afterSec: 0.22 },
];
const HEARD_AFTER_MS = 1200;

/** Two short tones on an output, beside everything that the Studio plays. Without an id, on the system's own. */
export const playOutputTestTone = async (outputId: string): Promise<void> => {
  const context = new AudioContext() as AudioContext & { setSinkId?: (sinkId: string) => Promise<void> };
  if (outputId) await context.setSinkId?.(outputId).catch(() => {});
  const begin = context.currentTime + 0.05;
  for (const { hertz, afterSec } of TONES) {
    const at = begin + afterSec;
    const tone = new OscillatorNode(context, { frequency: hertz });
    const volume = new GainNode(context, { gain: 0 });
    volume.gain.setValueAtTime(0, at);
    volume.gain.linearRampToValueAtTime(0.25, at + 0.02);
    volume.gain.exponentialRampToValueAtTime(0.001, at + 0.45);
    tone.connect(volume).connect(context.destination);
    tone.start(at);
    tone.stop(at + 0.5);
  }
  setTimeout(() => void context.close(), HEARD_AFTER_MS);
};
