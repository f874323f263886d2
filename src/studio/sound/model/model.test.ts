import { describe, expect, test } from 'vitest';
import { type ChannelMap, guestChannelId, isBrowserTabAudioLabel } from '../channels';
import { passesDebugMode, resolveAudioDebugMode } from './debugMode';
import { dbToFader, faderToDb, faderToGain } from './gainLaw';
import { createMeterState, stepMeterBallistics } from './meterBallistics';
import { computeAudioRouting, type RoutedChannel, toggleChannelSend } from './routing';
import { channelsWithoutSolo, settleSolo, withChannelFields } from './solo';
import { loadChannelsWithDefaults } from './storedChannels';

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

test.each([10, 62.5, 75, 90])('typed decibels move a fader to the matching position, %d', (fader) => {
  expect(dbToFader(faderToDb(fader))).toBeCloseTo(fader);
});

test('a start keeps Mic, Master, a waiting DAW and added inputs, which are muted, ends a solo, and keeps an old Master as loud as it was', () => {
  const daw = { gain: 60, muted: false, type: 'daw-audio', dawHint: {} };
  const guitar = { gain: 60, muted: false, type: 'manual-external', sourceId: 'line', connected: true };
  const loaded = loadChannelsWithDefaults({
    Mic: { gain: 50, muted: true, soloed: true },
    Master: { gain: 61, muted: false },
    'Game Audio': { gain: 65, muted: false },
    Reaper: daw,
    Guitar: guitar,
  });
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

describe('routing', () => {
  const guests: RoutedChannel[] = [
    { id: 'Ada Audio', type: 'guest', sourceId: 'ada', sends: ['master', 'guest:ada'] },
    { id: 'guest:bo', type: 'guest' },
  ];
  const all = ['master', 'guest:ada', 'guest:bo'];

  test.each<[string, Partial<RoutedChannel>, boolean, string[]]>([
    ['without a list it feeds every bus', {}, false, all],
    ['guests hear it unless they are excluded', { sends: ['master', '!guest:ada'] }, false, ['master', 'guest:bo']],
    ['the audience only when it is listed', { sends: ['nowhere'] }, false, ['guest:ada', 'guest:bo']],
    ["the computer's sound never returns to the operator's own phone", { type: 'system-audio' }, true, ['master']],
    ['that of one window may', { type: 'screen-audio', audioScope: 'source' }, true, all],
  ])('%s', (_name, channel, hostWatchingHere, sends) => {
    const plan = computeAudioRouting([...guests, { id: 'x', type: 'microphone', ...channel }], [], {
      hostWatchingHere,
    });
    expect(plan.sends.x).toEqual(sends);
  });

  test('a guest never hears themselves, whatever their list says', () => {
    expect(computeAudioRouting(guests).members).toMatchObject({ 'guest:ada': ['guest:bo'], 'guest:bo': ['Ada Audio'] });
  });

  test('a send that is switched off stays off, and the others stay on', () => {
    const mic = { id: 'Mic', type: 'microphone' };
    const sends = toggleChannelSend(mic, 'guest:ada', false, guests);
    expect(computeAudioRouting([...guests, { ...mic, sends }]).sends.Mic).toEqual(['master', 'guest:bo']);
  });
});

describe('solo', () => {
  const start: ChannelMap = {
    Mic: { gain: 75, muted: true },
    Band: { gain: 75, muted: false },
    Film: { gain: 75, muted: false },
    Master: { gain: 75, muted: false },
  };
  const steps = {
    solo: { soloed: true },
    clear: { soloed: false },
    mute: { muted: true },
    unmute: { muted: false },
  };
  const play = (channels: ChannelMap, step: string): ChannelMap => {
    const [verb = '', name = ''] = step.split(' ');
    const { [name]: _gone, ...others } = channels;
    if (verb === 'save') return channelsWithoutSolo(channels);
    if (verb === 'remove') return settleSolo(others);
    if (verb === 'add') return settleSolo({ ...others, [name]: { gain: 75, muted: false } });
    return withChannelFields(channels, name, steps[verb as keyof typeof steps]);
  };

  test.each([
    ['solo Mic', 'Master'],
    ['solo Band, solo Mic, unmute Mic', 'Mic Master'],
    ['solo Band, solo Film', 'Film Master'],
    ['solo Mic, clear Mic', 'Band Film Master'],
    ['solo Band, unmute Mic', 'Band Master'],
    ['solo Band, unmute Mic, mute Film, clear Band', 'Mic Band Master'],
    ['solo Band, mute Band', 'Master'],
    ['solo Band, solo Mic, clear Mic', 'Band Film Master'],
    ['solo Band, remove Band', 'Film Master'],
    ['solo Band, add Guest', 'Band Master'],
    ['solo Band, add Guest, clear Band', 'Band Film Master Guest'],
    ['solo Band, mute Film, save', 'Band Master'],
    ['solo Mic, save', 'Band Film Master'],
  ])('after "%s" these are open: %s', (script, open) => {
    const channels = script.split(', ').reduce(play, start);
    expect(Object.keys(channels).filter((name) => !channels[name]?.muted)).toEqual(open.split(' '));
  });
});

describe('meters', () => {
  const held = (state: ReturnType<typeof createMeterState>, amplitude: number, ms: number) =>
    Array.from({ length: ms / 20 }).reduce<typeof state>((now) => stepMeterBallistics(now, amplitude, 20), state);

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
    expect(held(loud, 0, 300).level).toBeCloseTo(1 / Math.E, 3);
    expect(held(loud, 0, 800).peak).toBe(1);
    expect(held(loud, 0, 1200).peak).toBeCloseTo(0.56, 2);
    expect(held(loud, 0, 3000)).toMatchObject({ level: 0, peak: 0 });
  });
});

test.each([
  [' Mic-Only ', true, false],
  ['mic-only', false, true],
  ['unheard-of', true, true],
])("with the debug mode %s, in development: %s, a share's sound is on air: %s", (stored, isDev, isHeard) => {
  expect(passesDebugMode(resolveAudioDebugMode(stored, isDev).mode, 'System Audio')).toBe(isHeard);
});
