type Tones = {
  tones: readonly { hertz: number; afterSec: number }[];
  /** The highest gain of each tone. */
  volume: number;
  /** An empty id means the system's default output. */
  outputId: string;
};

const EACH_LASTS_SEC = 0.5;

/**
 * Plays short tones to the operator alone, apart from everything that Studio plays and sends. It fails if the output is
 * not there: on another one, the microphone might pick up the tones. An element plays them, because a graph with an output
 * would also choose it for the echo cancellation (`monitoring/echoOutput.ts`).
 */
export const playTones = async ({ tones, volume, outputId }: Tones): Promise<void> => {
  const context = new AudioContext({ sinkId: { type: 'none' } });
  const line = new MediaStreamAudioDestinationNode(context);
  const player = new Audio();
  player.srcObject = line.stream;
  const end = () => {
    // It would hold the output open.
    player.srcObject = null;
    void context.close();
  };
  try {
    await player.setSinkId(outputId);
    await player.play();
  } catch (error) {
    end();
    throw error;
  }
  const begin = context.currentTime + 0.05;
  for (const { hertz, afterSec } of tones) {
    const at = begin + afterSec;
    const tone = new OscillatorNode(context, { frequency: hertz });
    const level = new GainNode(context, { gain: 0 });
    level.gain.setValueAtTime(0, at);
    level.gain.linearRampToValueAtTime(volume, at + 0.02);
    level.gain.exponentialRampToValueAtTime(0.0001, at + EACH_LASTS_SEC);
    tone.connect(level).connect(line);
    tone.start(at);
    tone.stop(at + EACH_LASTS_SEC);
  }
  const lastsSec = Math.max(...tones.map(({ afterSec }) => afterSec)) + EACH_LASTS_SEC;
  setTimeout(end, (lastsSec + EACH_LASTS_SEC) * 1000);
};
