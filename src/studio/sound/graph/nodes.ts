import { dbToGain } from '../model/gainLaw';

export const STEREO = { channelCount: 2, channelCountMode: 'explicit', channelInterpretation: 'speakers' } as const;

/**
 * A gain that jumps is heard as a click, so it glides with this time constant. After `SWITCHED_AFTER_MS`, the glide has
 * certainly ended.
 */
const SWITCH_SECONDS = 0.005;
export const SWITCHED_AFTER_MS = 150;

export const glide = (node: GainNode, to: number, timeConstant = SWITCH_SECONDS): void => {
  node.gain.setTargetAtTime(to, node.context.currentTime, timeConstant);
};

/** A connection that fades in now, and fades out before it is removed. */
export const createSend = (from: AudioNode, to: AudioNode) => {
  const node = new GainNode(from.context, { gain: 0 });
  from.connect(node).connect(to);
  glide(node, 1);
  return {
    from,
    end: () => {
      glide(node, 0);
      setTimeout(() => {
        from.disconnect(node);
        node.disconnect();
      }, SWITCHED_AFTER_MS);
    },
  };
};
export type Send = ReturnType<typeof createSend>;

const LIMITER_ON = { threshold: -1, ratio: 20 };
const LIMITER_BYPASS = { threshold: 0, ratio: 1 };
/**
 * The gain that the browser's compressor adds by itself: 0.6 of the amount that it takes from full scale. The bus takes
 * it back.
 */
const makeUpDb = ({ threshold, ratio }: typeof LIMITER_ON) => -0.6 * threshold * (1 - 1 / ratio);

/** A sum of signals, followed by a fader and a limiter. */
export const createBus = (context: AudioContext, gain: number) => {
  const input = new GainNode(context, { ...STEREO, gain });
  const limiter = new DynamicsCompressorNode(context, { ...LIMITER_ON, knee: 0, attack: 0.003, release: 0.25 });
  const output = new GainNode(context, { ...STEREO, gain: dbToGain(-makeUpDb(LIMITER_ON)) });
  // A bus without any input would stop, and its track would carry nothing instead of silence.
  const keepAlive = new ConstantSourceNode(context, { offset: 0 });
  keepAlive.connect(input).connect(limiter).connect(output);
  keepAlive.start();
  return {
    input,
    output,
    setLimiter: (isOn: boolean) => {
      const setting = isOn ? LIMITER_ON : LIMITER_BYPASS;
      limiter.threshold.value = setting.threshold;
      limiter.ratio.value = setting.ratio;
      glide(output, dbToGain(-makeUpDb(setting)));
    },
    end: () => keepAlive.stop(),
  };
};
export type Bus = ReturnType<typeof createBus>;
