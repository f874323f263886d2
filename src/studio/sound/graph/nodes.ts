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

/**
 * Moves evenly from where the gain is now, also out of another fade. Begins when the present change is complete: a TAKE
 * connects a clip to viewers before it calls the clip back from its place on Preview, and the audio thread would play it.
 */
const fade = (node: GainNode, to: number, seconds: number): void =>
  queueMicrotask(() => {
    const { gain, context } = node;
    gain.cancelScheduledValues(context.currentTime).setValueAtTime(gain.value, context.currentTime);
    if (seconds > 0) gain.linearRampToValueAtTime(to, context.currentTime + seconds);
    else glide(node, to);
  });

/** A connection that fades in now, and fades out before it is removed. Without `seconds`, this only avoids a click. */
export const createSend = (from: AudioNode, to: AudioNode, seconds = 0) => {
  const node = new GainNode(from.context, { gain: 0 });
  from.connect(node).connect(to);
  fade(node, 1, seconds);
  let isEnding = false;
  let removal: ReturnType<typeof setTimeout> | undefined;
  let isRemoved = false;
  const remove = () => {
    isRemoved = true;
    from.disconnect(node);
    node.disconnect();
  };
  const end = (fadeSeconds = 0) => {
    if (isRemoved) return;
    isEnding = true;
    fade(node, 0, fadeSeconds);
    clearTimeout(removal);
    removal = setTimeout(remove, fadeSeconds * 1000 + SWITCHED_AFTER_MS);
  };
  return {
    from,
    end,
    /** Cuts a slow fade short, in or out. */
    finishFade: () => (isEnding ? end() : fade(node, 1, 0)),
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
