export type MeterState = { level: number; peak: number; peakAgeMs: number };

const ATTACK_MS = 40;
const RELEASE_MS = 300;
const PEAK_HOLD_MS = 800;
const PEAK_DECAY_PER_SECOND = 1.1;
const SILENCE = 0.0015;
/** Below this level, a signal is only the noise of a room or a cable. */
const ACTIVITY_FLOOR = 0.006;

/**
 * Most of the meter's length shows the loud end. Each part starts at a level and a position, and has its own steepness.
 */
const SCALE = [
  { fromDb: -30, place: 40, perDb: 2 },
  { fromDb: -40, place: 22, perDb: 1.8 },
  { fromDb: -50, place: 10, perDb: 1.2 },
  { fromDb: -60, place: 0, perDb: 1 },
];

export const createMeterState = (): MeterState => ({ level: 0, peak: 0, peakAgeMs: 0 });

const placeOf = (amplitude: number): number => {
  const db = 20 * Math.log10(amplitude);
  const part = SCALE.find(({ fromDb }) => db >= fromDb);
  return part ? Math.min(1, (part.place + (db - part.fromDb) * part.perDb) / 100) : 0;
};

export const stepMeterBallistics = (state: MeterState, amplitude: number, elapsedMs: number): MeterState => {
  const target = placeOf(amplitude);
  const dt = Math.max(0, elapsedMs);
  const moved =
    state.level + (target - state.level) * (1 - Math.exp(-dt / (target >= state.level ? ATTACK_MS : RELEASE_MS)));
  const level = moved <= SILENCE && target <= SILENCE ? 0 : moved;
  if (target >= state.peak) return { level, peak: target <= SILENCE ? 0 : target, peakAgeMs: 0 };
  const peakAgeMs = state.peakAgeMs + dt;
  const peak =
    peakAgeMs > PEAK_HOLD_MS ? Math.max(level, state.peak - (PEAK_DECAY_PER_SECOND * dt) / 1000) : state.peak;
  return { level, peak: peak <= SILENCE ? 0 : peak, peakAgeMs };
};

export const gateLevel = (level: number): number => (level >= ACTIVITY_FLOOR ? level : 0);
