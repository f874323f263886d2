/*
 * Plays measured speech through `detectTalking` on a simulated clock, and checks whom it names and
 * when. `listenTo` gives it one level per person for each 100 ms and hands every result to the
 * next call, as `followTalking` does. The tests compare only the changes of speaker. The last one
 * checks `needsMonitor` on a small made-up state.
 */
import { expect, test } from 'vitest';
import type { StudioState } from '../../runtime';
import { detectTalking, NOBODY_TALKS } from './detectTalking';
import { needsMonitor } from './MonitorNotice';
import { SPEECH } from './speech.fixture';

const STEP_MS = 100;
const { greeting, sales, question, agreement } = SPEECH;
const silence = (ms: number): number[] => Array.from({ length: ms / STEP_MS }, () => 0);
const noise = (ms: number): number[] => Array.from({ length: ms / STEP_MS }, () => 12);
const lengthOf = (speech: readonly number[]): number => speech.length * STEP_MS;

type Spoken = { who: string; fromMs: number; speech: readonly number[] };

/** Takes who starts to speak and when. Returns every change of the speaker, with its time. */
const listenTo = (speeches: Spoken[]) => {
  let talking = NOBODY_TALKS;
  const changes: [ms: number, who: string | null][] = [];
  const endMs = Math.max(...speeches.map(({ fromMs, speech }) => fromMs + lengthOf(speech)));
  for (let now = 0; now < endMs; now += STEP_MS) {
    // Before a speech the index is negative, and after it too large; both count as silence.
    // `fromMs` has to be a multiple of 100, or the index is a fraction and the whole speech is
    // silent.
    const levelOf = ({ fromMs, speech }: Spoken) => (speech[(now - fromMs) / STEP_MS] ?? 0) / 1000;
    const voices = [...new Set(speeches.map(({ who }) => who))].map((id) => ({
      id,
      level: Math.max(...speeches.filter(({ who }) => who === id).map(levelOf)),
    }));
    talking = detectTalking(talking, voices, now);
    if (talking.id !== (changes.at(-1)?.[1] ?? null)) changes.push([now, talking.id]);
  }
  return changes;
};

// Played twice, the question lasts 13 s. Ann needs 10.1 s with her pause of 400 ms, so the second
// voice covers her to the end from any start.
test.each([
  ['"yes, right", also into a long pause', agreement, 1500],
  ['a second voice', [...question, ...question], 400],
  ['a noisy microphone', noise(5000), 1500],
])('%s changes nothing, whenever it comes', (_what, speech, pauseMs) => {
  const thoughtful = [...greeting, ...silence(pauseMs), ...sales];
  const seen = new Set<string>();
  for (let fromMs = STEP_MS; fromMs < lengthOf(thoughtful); fromMs += STEP_MS) {
    // Cut to end with Ann, because `listenTo` runs until the last speech is over, and Ben would
    // then be heard alone.
    const other = { who: 'Ben', fromMs, speech: speech.slice(0, (lengthOf(thoughtful) - fromMs) / STEP_MS) };
    seen.add(JSON.stringify(listenTo([{ who: 'Ann', fromMs: 0, speech: thoughtful }, other])));
  }
  expect([...seen]).toEqual([JSON.stringify([[1000, 'Ann']])]);
});

test.each([-500, -200, 0, 300, 1000, 3000])(
  'an answer after %d ms is found in time, whoever agrees with it',
  (pauseMs) => {
    const begins = lengthOf(greeting) + pauseMs;
    const findsBenAfter = (...others: Spoken[]) => {
      const ben = { who: 'Ben', fromMs: begins, speech: question };
      const changes = listenTo([{ who: 'Ann', fromMs: 0, speech: greeting }, ben, ...others]);
      // Nobody talking joins as an empty word, so a silent gap between Ann and Ben gives two
      // spaces, which is allowed.
      expect(changes.map(([, who]) => who ?? '').join(' ')).toMatch(/^Ann +Ben$/);
      // Counts from the moment Ann's greeting is over: with a pause of -500, Ben begins at 5000,
      // but the delay counts from 5500.
      return (changes.at(-1)?.[0] ?? Number.NaN) - Math.max(begins, lengthOf(greeting));
    };
    expect(findsBenAfter()).toBeLessThanOrEqual(1200);
    // Ann agrees 500 ms after Ben begins at the earliest, and 600 ms after her greeting: for -500,
    // that is 5000 + 1100 = 6100.
    for (let laterMs = Math.max(500, 600 - pauseMs); laterMs < 3000; laterMs += STEP_MS)
      expect(findsBenAfter({ who: 'Ann', fromMs: begins + laterMs, speech: agreement })).toBeLessThanOrEqual(1800);
  },
);

test('a cough is no speech, and nobody talks after two seconds of silence', () => {
  const speech = [...noise(500), 300, 250, ...silence(1000), ...greeting, ...silence(3000)];
  const changes = listenTo([{ who: 'Ann', fromMs: 0, speech }]);
  // Five steps of noise, two of coughing and ten of silence make 17 steps of 100 ms.
  const begins = 1700;
  expect(changes).toEqual([
    [begins + 1000, 'Ann'],
    [begins + lengthOf(greeting) + 1700, null],
  ]);
});

const lesson = {
  system: 'varbinar',
  remoteProduction: { webinar: { state: 'open' } },
  relays: [{ id: 'ana' }],
  speakers: [{ deviceId: 'default' }],
  monitoringEnabled: false,
} as unknown as StudioState;
test.each<[string, boolean, Partial<StudioState>, string[]]>([
  ['a guest has talked', true, {}, ['host', 'ana']],
  ['only the host has talked', false, {}, ['host']],
  ['whoever has talked is gone', false, { relays: [] }, ['ana']],
  ['Monitor is on', false, { monitoringEnabled: true }, ['ana']],
  ['the computer has no output', false, { speakers: [] }, ['ana']],
  ['the webinar is over', false, { remoteProduction: null }, ['ana']],
])('%s: the host is told to turn on Monitor: %s', (_when, isTold, fields, talkers) => {
  expect(needsMonitor({ ...lesson, ...fields }, talkers)).toBe(isTold);
});
