import { runEvery } from '../../../exactTimer';
import type { Level } from '../../../ui';
import { MASTER_CHANNEL } from '../channels';
import { micInputBoost } from '../model/gainLaw';
import { createMeterState, gateLevel, type MeterState, stepMeterBallistics } from '../model/meterBallistics';
import type { MixerEngine } from './mixerEngine';
import type { Sides } from './probeMemory';
import type { SoundInput } from './soundInputs';

const MEASURED_EVERY_MS = 40;
const SILENT: Level = { level: 0, peak: 0 };
/**
 * While loudspeakers play, the browser's echo cancellation adds a noise of -96 dB, also to a microphone that gives only
 * zeros.
 */
const ADDED_NOISE = 0.000025;
/** A microphone that works gives some noise by then, which may be as faint in a quiet room. */
const NOISE_WITHIN_MS = 1000;

type Needle = { state: MeterState; amplitude: number; movedAt: number };
type ChannelMeter = { needles: [Needle, Needle]; activity: number; peakActivity: number };

const createNeedle = (): Needle => ({ state: createMeterState(), amplitude: 0, movedAt: performance.now() });

const move = (needle: Needle): MeterState => {
  const now = performance.now();
  needle.state = stepMeterBallistics(needle.state, needle.amplitude, now - needle.movedAt);
  needle.movedAt = now;
  return needle.state;
};

/**
 * Since when an input has given only zeros, apart from added noise. Without a value, it has not; infinity means that it has
 * given a sound.
 */
const silentFrom = (level: number, since: number | undefined, now: number): number | undefined => {
  if (level > ADDED_NOISE || since === Number.POSITIVE_INFINITY) return Number.POSITIVE_INFINITY;
  if (level === 0) return since ?? now;
  return since !== undefined && now - since >= NOISE_WITHIN_MS ? since : undefined;
};

/**
 * The levels of all channels, kept outside the state. They are measured 25 times a second and move on at every read, so
 * a meter moves smoothly. A channel's level is taken after its fader but before its mute, so the operator sees what
 * would be heard.
 */
export const createLevels = (faderGainOf: (channel: string) => number) => {
  let meters = new Map<string, ChannelMeter>();
  const silentSince = new WeakMap<SoundInput, number | undefined>();

  const measure = (engine: MixerEngine) => {
    const measured = new Map<string, ChannelMeter>();
    const note = (name: string, sides: Sides, gain: number, boost = 1) => {
      const meter = meters.get(name) ?? { needles: [createNeedle(), createNeedle()], activity: 0, peakActivity: 0 };
      meter.needles.forEach((needle, side) => {
        move(needle);
        needle.amplitude = (sides[side] ?? 0) * gain;
      });
      meter.activity = gateLevel(Math.max(...sides) / boost);
      meter.peakActivity = Math.max(meter.peakActivity, meter.activity);
      measured.set(name, meter);
    };
    for (const [name, { type, input, measure }] of engine.channels) {
      if (!input.isProducing()) continue;
      const sides = measure();
      const boost = type === 'microphone' ? micInputBoost : 1;
      silentSince.set(input, silentFrom(Math.max(...sides) / boost, silentSince.get(input), performance.now()));
      note(name, sides, faderGainOf(name), boost);
    }
    note(MASTER_CHANNEL, engine.master.measure(), 1);
    meters = measured;
  };

  return {
    /** Measures a graph until it is told to stop. */
    follow: (engine: MixerEngine) => {
      // Also runs while another tab is in front: a webinar's stage follows the person who talks.
      const stop = runEvery(MEASURED_EVERY_MS, () => measure(engine));
      return () => {
        stop();
        meters = new Map();
      };
    },
    /** Without a side, the louder one. */
    read: (channel: string, side?: number): Level => {
      const needles = meters.get(channel)?.needles;
      if (!needles) return SILENT;
      if (side !== undefined) return move(needles[side === 0 ? 0 : 1]);
      const left = move(needles[0]);
      const right = move(needles[1]);
      return left.level >= right.level ? left : right;
    },
    /** The input's root mean square before the fader; 0 for mere noise. */
    activity: (channel: string): number => meters.get(channel)?.activity ?? 0,
    /** For how long an input has given no sound or noise of its own since it was opened; negative if it has given some. */
    silentMs: (input: SoundInput): number => performance.now() - (silentSince.get(input) ?? Number.POSITIVE_INFINITY),
    /** The highest activity since the last call. */
    takePeakActivity: (channel: string): number => {
      const meter = meters.get(channel);
      const peak = meter?.peakActivity ?? 0;
      if (meter) meter.peakActivity = 0;
      return peak;
    },
  };
};
