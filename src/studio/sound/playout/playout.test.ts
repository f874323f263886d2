import { expect, test } from 'vitest';
import { createPlayout, GAPS, SKIPS } from './playout';
import { createRingMemory, endRing, viewRing, writeToRing } from './ring';
import { buildKaiserSincTable } from './sincTable';

const RATE = 48_000;
const QUANTUM = 128;
const BURST = 8 * QUANTUM;
const HERTZ = 1000;
/** The largest step between two samples of a tone at half scale. */
const OWN_STEP = Math.PI * (HERTZ / RATE);

type Device = {
  rate: number;
  ppm?: number;
  seconds: number;
  /** When and for how long its blocks are delayed, and when the graph stands still. */
  lateMs?: [number, number];
  stallMs?: [number, number];
  /** Its first blocks are this late, as from a process that is still starting. */
  startsLateMs?: number;
  /** The value of its counter at the start. */
  written?: number;
};

/** A device with its own clock plays a tone on the left side, and the number of each sample on the right. */
const listen = ({ rate, ppm = 0, seconds, lateMs = [0, 0], stallMs = [0, 0], ...more }: Device) => {
  const { startsLateMs = 0, written = 0 } = more;
  const ring = viewRing(createRingMemory());
  ring.counters[0] = written;
  const counts = new Int32Array(2);
  const table = buildKaiserSincTable(rate, RATE);
  const play = createPlayout({
    ring,
    table,
    inputRate: rate,
    outputRate: RATE,
    counts,
    burstMs: BURST / 48,
    leastMarginMs: 30,
  });
  const block = new Float32Array(2 * 1024);
  const tone = new Float32Array(Math.ceil((seconds * RATE) / BURST) * BURST);
  const delaysMs: number[] = [];
  const isWithin = (ms: number, [from, length]: [number, number]) => ms >= from && ms < from + length;
  let made = 0;
  let heard = 0;

  for (let frame = 0; frame < tone.length; frame += BURST) {
    const ms = frame / 48;
    const behindMs = ms < 400 ? startsLateMs : 0;
    while (!isWithin(ms, lateMs) && made + 1024 <= ((ms - behindMs) / 1000) * rate * (1 + ppm / 1e6)) {
      for (let at = 0; at < 1024; at += 1, made += 1) {
        block[2 * at] = 0.5 * Math.sin((2 * Math.PI * HERTZ * made) / rate);
        block[2 * at + 1] = made / rate;
      }
      writeToRing(
        ring,
        block,
        Math.max(behindMs + (made * 1000) / rate / (1 + ppm / 1e6), ms >= lateMs[0] ? lateMs[0] + lateMs[1] : 0),
      );
    }
    if (isWithin(ms, stallMs)) continue;
    for (let quantum = 0; quantum < BURST; quantum += QUANTUM, heard += QUANTUM) {
      const clock = new Float32Array(QUANTUM);
      play(tone.subarray(heard, heard + QUANTUM), clock, ms);
      if (quantum === 0 && ms > 500) delaysMs.push(ms - ((clock[0] ?? 0) * 1000) / (1 + ppm / 1e6));
    }
  }
  return { tone: tone.subarray(0, heard), delaysMs, gaps: counts[GAPS], skips: counts[SKIPS], ring, play };
};

const largest = (samples: Float32Array, from: number, measure: (a: number, b: number, c: number) => number) => {
  let most = 0;
  for (let at = from + 2; at < samples.length; at += 1)
    most = Math.max(most, Math.abs(measure(samples[at - 2] ?? 0, samples[at - 1] ?? 0, samples[at] ?? 0)));
  return most;
};
const largestStep = (samples: Float32Array) => largest(samples, 0, (_a, b, c) => c - b);
/** In a pure tone, two samples determine the third. */
const largestFlaw = (samples: Float32Array) =>
  largest(samples, RATE / 2, (a, b, c) => a + c - 2 * Math.cos((2 * Math.PI * HERTZ) / RATE) * b);

// In two minutes at 500 ppm, the clocks drift as far apart as two ordinary ones in twenty minutes.
test.each([
  { rate: 44_100, ppm: 500 },
  { rate: 48_000, ppm: -500 },
  { rate: 96_000, ppm: 0, seconds: 5 },
  { rate: 48_000, ppm: 0, seconds: 5, written: 2 ** 31 - 50_000 },
])('a device of $rate Hz, off by $ppm ppm, is heard whole and stays in step', { timeout: 60_000 }, (device) => {
  const { tone, delaysMs, gaps, skips } = listen({ seconds: 120, ...device });
  expect({ gaps, skips }).toEqual({ gaps: 0, skips: 0 });
  expect(largestFlaw(tone)).toBeLessThan(0.0002);
  expect(Math.max(...delaysMs) - Math.min(...delaysMs)).toBeLessThan(10);
  expect(Math.max(...delaysMs)).toBeLessThan(100);
});

test.each<[string, Partial<Device>, { gaps: number; skips: number }]>([
  ['blocks that are a little late are not heard to be', { lateMs: [2000, 20] }, { gaps: 0, skips: 0 }],
  ['blocks that are very late leave a gap', { lateMs: [2000, 150] }, { gaps: 1, skips: 0 }],
  ['a start that was held up is made good', { startsLateMs: 60 }, { gaps: 0, skips: 0 }],
  ['a pause of the source is no fault', { lateMs: [2000, 600] }, { gaps: 0, skips: 0 }],
  ['a backlog from a time when the graph stood still is skipped', { stallMs: [2000, 300] }, { gaps: 0, skips: 1 }],
])('%s, without a click or a lasting delay', (_name, trouble, counted) => {
  const { tone, delaysMs, gaps, skips } = listen({ rate: 48_000, seconds: 6, ...trouble });
  expect({ gaps, skips }).toEqual(counted);
  expect(largestStep(tone)).toBeLessThan(OWN_STEP * 1.07);
  // A gap widens the margin by half.
  expect(delaysMs.at(-1)).toBeLessThan(gaps ? 95 : 80);
});

test('a stream that has ended plays its remaining samples, and is then released', () => {
  const { ring, play } = listen({ rate: 48_000, seconds: 1 });
  endRing(ring);
  let quanta = 0;
  while (quanta < 100 && play(new Float32Array(QUANTUM), new Float32Array(QUANTUM), 1000)) quanta += 1;
  expect(quanta).toBeGreaterThan(8);
  expect(quanta).toBeLessThan(40);
});
