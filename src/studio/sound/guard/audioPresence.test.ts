/*
 * Feeds snapshots with chosen times to the monitor and checks when it warns, at which stage and
 * under which title. Each case lays its trouble over a healthy snapshot. The monitor remembers
 * when a problem began, so each case creates its own and calls it with rising times.
 */
import { expect, test } from 'vitest';
import { type AudioGuardSnapshot, createAudioPresenceMonitor, silenceTitle } from './audioPresence';

const mic = { name: 'Mic', muted: false, gainZero: false, producing: true };
const dead = { ...mic, producing: false };
const well: AudioGuardSnapshot = {
  show: 'broadcast',
  masterMuted: false,
  masterPipelineUp: true,
  pcmFlowing: true,
  channels: [mic],
};

// The order of the checks matters for "no graph": its source is dead too, yet master-output is
// expected and not capture.
test.each<[string, Partial<AudioGuardSnapshot>, string | undefined]>([
  ['a source that has stopped', { channels: [dead] }, 'capture'],
  ['a graph that stands still', { pcmFlowing: false }, 'mixer'],
  ['no graph', { masterPipelineUp: false, channels: [dead] }, 'master-output'],
  ['a muted source that has stopped', { channels: [mic, { ...dead, muted: true }] }, undefined],
  ['a muted Master', { masterMuted: true, channels: [dead] }, undefined],
  ['faders at the bottom', { pcmFlowing: false, channels: [{ ...mic, gainZero: true }] }, undefined],
])('only silence that nobody chose is warned of, after five seconds: %s', (_name, trouble, stage) => {
  const evaluate = createAudioPresenceMonitor();
  // The first call starts the clock at 0, so 4999 is still too early and 5000 - 0 just reaches the
  // limit.
  const stages = [0, 4999, 5000].map((now) => evaluate({ ...well, ...trouble }, now)?.stage);
  expect(stages).toEqual([undefined, undefined, stage]);
  expect(evaluate(well, 6000)).toBeNull();
});

test.each<[AudioGuardSnapshot['channels'], Partial<AudioGuardSnapshot>, string]>([
  [[dead], {}, 'No audio is reaching the live broadcast'],
  [[dead], { show: 'recording' }, 'No audio is reaching the recording'],
  [[{ ...mic, name: 'Piano' }, dead], {}, '"Mic" is no longer reaching the live broadcast'],
])('the operator is told what has stopped, and whether anything is still heard (%#)', (channels, where, title) => {
  const evaluate = createAudioPresenceMonitor();
  // Without this first call the problem would begin at 5000, and 5000 - 5000 gives no warning.
  evaluate({ ...well, ...where, channels }, 0);
  const warning = evaluate({ ...well, ...where, channels }, 5000);
  expect(warning && silenceTitle(warning)).toBe(title);
});
