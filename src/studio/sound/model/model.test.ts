/*
 * Pins the numbers and rules of the sound model, which are plain functions and need no audio
 * graph. Tables cover the fader law, the names of channels, restored settings and debug modes. The
 * solo test follows one channel map through several changes, and the meter tests step the
 * ballistics through simulated time.
 */
import { describe, expect, test } from 'vitest';
import { type ChannelMap, guestChannelId, isBrowserTabAudioLabel } from '../channels';
import { passesDebugMode, resolveAudioDebugMode } from './debugMode';
import { dbToFader, faderToDb, faderToGain } from './gainLaw';
import { createMeterState, stepMeterBallistics } from './meterBallistics';
import { restoreChannels } from './restoreChannels';
import { isSilent, withChannelFields, withSoloOver } from './solo';
import { loadChannelsWithDefaults } from './storedChannels';

// Unity is at 75. A fader at 25 gives -60 * (1 - 25 / 75) = -40 dB, a gain of 0.01, and 87.5 gives
// 6 * 12.5 / 25 = 3 dB. Both -5 and NaN are clamped to 0, which is silence, while 0.01 already
// stands near -60 dB.
test.each([
  [-5, 0],
  [Number.NaN, 0],
  [0, 0],
  [0.01, 0.001],
  [25, 0.01],
  [50, 0.1],
  [75, 1],
  [87.5, 1.4125],
  [150, 1.9953],
])('a fader at %d multiplies by %d', (fader, gain) => {
  expect(faderToGain(fader)).toBeCloseTo(gain, 4);
});

// The positions cover both branches around unity: 90 becomes 3.6 dB, and 75 + 3.6 * 25 / 6 leads
// back to 90.
test.each([10, 62.5, 75, 90])('typed decibels move a fader to the matching position, %d', (fader) => {
  expect(dbToFader(faderToDb(fader))).toBeCloseTo(fader);
});

test('a start keeps Mic, Master, a waiting DAW and added inputs, which are muted, and keeps an old Master as loud as it was', () => {
  // An empty `dawHint` is enough to keep the channel, since the loader only asks whether it is
  // defined.
  const daw = { gain: 60, muted: false, type: 'daw-audio', dawHint: {} };
  const guitar = { gain: 60, muted: false, type: 'manual-external', sourceId: 'line', connected: true };
  const loaded = loadChannelsWithDefaults({
    Mic: { gain: 50, muted: true },
    Master: { gain: 61, muted: false },
    'Game Audio': { gain: 65, muted: false },
    Reaper: daw,
    Guitar: guitar,
  });
  // The Master moves to 61 * 75 / 100 = 45.75. "Game Audio" is dropped, as it is neither a default
  // channel nor an input that waits for its source.
  expect(loaded).toEqual({
    Mic: { gain: 50, muted: true },
    Master: { gain: 45.75, muted: false, taper: 2 },
    Reaper: daw,
    Guitar: { ...guitar, muted: true, connected: false },
  });
});

test.each([
  ['  Ada  Lind/2 ', 'guest:Ada-Lind2'],
  ['', 'guest:unknown'],
])('the guest "%s" has the channel %s', (id, channel) => expect(guestChannelId(id)).toBe(channel));

test.each([
  ['News - Google Chrome Audio', true],
  ['https://example.test audio', true],
  ['VarNelo Vero | Join Audio', true],
  ['VarNelo Fan Audio', false],
  ['OBS Audio', false],
])('"%s" is named after a web page: %s', (label, is) => expect(isBrowserTabAudioLabel(label)).toBe(is));

// `onAirWithoutTalkback` wins over `sends` when it is there, so the third row stays on air
// although its list lacks the master bus.
test.each([
  ['all hear it', { sends: ['master', 'guest:ada'] }, undefined],
  ['its "Broadcast" key is off', { sends: ['guest:ada'] }, false],
  ['the page died during "Talk"', { sends: ['guest:ada'], onAirWithoutTalkback: true }, undefined],
  ['the page died during "Talk", and the key was off', { sends: [], onAirWithoutTalkback: false }, false],
])('a channel of an older Studio, where %s, keeps the key of the operator', (_when, saved, isOnAir) => {
  const { Mic } = restoreChannels({ Mic: { gain: 75, muted: false, ...saved } });
  // Only `false` is stored; a channel that is on air has no `isOnAir`.
  expect(Mic).toEqual({ gain: 75, muted: true, monitoring: true, mono: true, ...(isOnAir === false && { isOnAir }) });
});

test('a solo changes no mute, until it ends by itself', () => {
  const open = { gain: 75, muted: false };
  const start: ChannelMap = { Mic: open, Band: open, Film: open, Master: { ...open, solo: 'Band' } };
  const during = withChannelFields(start, 'Film', { muted: true });
  const silentIn = (channels: ChannelMap) => Object.keys(channels).filter((name) => isSilent(channels, name));
  const cleared = withChannelFields(during, 'Master', { solo: undefined });
  // While Band is soloed, Mic is overruled and Film is also muted. Clearing the solo by hand
  // leaves just Film's own mute, but `withSoloOver` mutes Mic, which may carry a voice.
  expect([during, cleared, withSoloOver(during)].map(silentIn)).toEqual([['Mic', 'Film'], ['Film'], ['Mic', 'Film']]);
});

describe('meters', () => {
  // Steps of 20 ms stand in for the frames of a meter, so `ms` should be a multiple of 20.
  const held = (state: ReturnType<typeof createMeterState>, amplitude: number, ms: number) =>
    Array.from({ length: ms / 20 }).reduce<typeof state>((now) => stepMeterBallistics(now, amplitude, 20), state);

  // At -35 dB, the part from -40 gives 22 + 5 * 1.8 = 31 percent. At 6 dB the sum is 112, which is
  // capped at 1.
  test.each([
    [-60, 0],
    [-50, 0.1],
    [-35, 0.31],
    [-20, 0.6],
    [6, 1],
  ])('%d dB stands at %d', (db, place) => {
    expect(held(createMeterState(), 10 ** (db / 20), 1000).level).toBeCloseTo(place, 3);
  });

  test('in silence the level falls, the peak holds for a moment, and both reach zero', () => {
    const loud = held(createMeterState(), 1, 1000);
    // One release time of 300 ms leaves 1 / e of the level.
    expect(held(loud, 0, 300).level).toBeCloseTo(1 / Math.E, 3);
    // The hold ends only after more than 800 ms, so the peak is still whole here.
    expect(held(loud, 0, 800).peak).toBe(1);
    // Twenty steps past the hold take 1.1 * 0.02 = 0.022 each, and 1 - 0.44 = 0.56.
    expect(held(loud, 0, 1200).peak).toBeCloseTo(0.56, 2);
    expect(held(loud, 0, 3000)).toMatchObject({ level: 0, peak: 0 });
  });
});

// Case and outer spaces do not matter. Outside of development, or with an unknown name, the mode
// becomes "all", which lets each channel pass.
test.each([
  [' Mic-Only ', true, false],
  ['mic-only', false, true],
  ['unheard-of', true, true],
])("with the debug mode %s, in development: %s, a share's sound is on air: %s", (stored, isDev, isHeard) => {
  expect(passesDebugMode(resolveAudioDebugMode(stored, isDev).mode, 'System Audio')).toBe(isHeard);
});
