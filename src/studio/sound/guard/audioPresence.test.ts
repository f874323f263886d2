import { expect, test } from 'vitest';
import { type AudioGuardSnapshot, createAudioPresenceMonitor, silenceTitle } from './audioPresence';

const mic = { name: 'Mic', muted: false, gainZero: false, producing: true };
const dead = { ...mic, producing: false };
const well: AudioGuardSnapshot = {
  isVero: true,
  hasListeners: true,
  masterMuted: false,
  masterPipelineUp: true,
  pcmFlowing: true,
  channels: [mic],
  micActivityPreMute: 0,
};

test.each<[string, Partial<AudioGuardSnapshot>, string | undefined]>([
  ['a source that has stopped', { channels: [dead] }, 'capture'],
  ['a graph that stands still', { pcmFlowing: false }, 'mixer'],
  ['no graph', { masterPipelineUp: false, channels: [dead] }, 'master-output'],
  ['a muted source that has stopped', { channels: [mic, { ...dead, muted: true }] }, undefined],
  ['a muted Master', { masterMuted: true, channels: [dead] }, undefined],
  ['faders at the bottom', { pcmFlowing: false, channels: [{ ...mic, gainZero: true }] }, undefined],
])('only silence that nobody chose is warned of, after five seconds: %s', (_name, trouble, stage) => {
  const evaluate = createAudioPresenceMonitor();
  const stages = [0, 4999, 5000].map((now) => evaluate({ ...well, ...trouble }, now).warning?.stage);
  expect(stages).toEqual([undefined, undefined, stage]);
  expect(evaluate(well, 6000).warning).toBeNull();
});

test.each([
  [[dead], 'No audio is reaching the live broadcast'],
  [[{ ...mic, name: 'Piano' }, dead], '"Mic" is no longer reaching the live broadcast'],
])('the operator is told what has stopped, and whether anything is still heard (%#)', (channels, title) => {
  const evaluate = createAudioPresenceMonitor();
  evaluate({ ...well, channels }, 0);
  const { warning } = evaluate({ ...well, channels }, 5000);
  expect(warning && silenceTitle(warning)).toBe(title);
});

test('a cough into a muted microphone raises no hint, a sentence does, and the next one only after a rest', () => {
  const evaluate = createAudioPresenceMonitor();
  const hints = [...'x..xxxx.xxxxxxxxxxx'].map(
    (sound, second) =>
      evaluate({ ...well, micActivityPreMute: sound === 'x' ? 0.1 : 0 }, second * 1000).speakingWhileMuted,
  );
  expect(hints.map((isOn) => (isOn ? '!' : '.')).join('')).toBe('.....!!..........!!');
});
