/*
 * Feeds the two loggers with hand-made inputs and compares the lines they write, which a plain
 * array collects in place of the event log. Both loggers remember what they have already written,
 * so the tests call them repeatedly and check that only a difference adds a line. Where a line
 * depends on time passing, fake timers move the clock.
 */
import { expect, test, vi } from 'vitest';
import { MASTER_BUS } from '../model/routing';
import { createMixLog } from './mixLog';
import type { BroadcastRoute } from './routes';
import type { SoundInput } from './soundInputs';
import { createSourceLog } from './sourceLog';

/**
 * The captured device is `usb-1` whatever is requested, so `requested` alone decides whether the
 * two match. Only `id` and `track` exist behind the cast; code that plugs the input into a graph
 * would fail.
 */
const inputOf = (id: string, label: string, requested = 'usb-1') => {
  const track = {
    id,
    label,
    readyState: 'live',
    getConstraints: () => ({ deviceId: { exact: requested } }),
    getSettings: () => ({ deviceId: 'usb-1' }),
  };
  return { id, track } as unknown as SoundInput;
};

test('an unplugged microphone is logged in one line, and a moved fader in none', () => {
  const lines: string[] = [];
  const follow = createSourceLog((line) => lines.push(line));
  const microphone = inputOf('track-1', 'Blue Mic');
  const open = new Map([['Mic', microphone]]);
  follow(open, {});
  follow(open, { Mic: { gain: 3, muted: false } });
  // Changes the same track object that the log has already seen. The input is gone from the next
  // map, yet its last line must say `state=ended`.
  Object.assign(microphone.track ?? {}, { readyState: 'ended' });
  follow(new Map(), {});
  expect(lines).toEqual([
    expect.stringMatching(/action=added channelType=microphone name="Blue Mic" .*state=active$/),
    expect.stringMatching(/action=removed channelType=microphone name="Blue Mic" .*state=ended$/),
  ]);
});

test('a device other than the requested one is logged', () => {
  const lines: string[] = [];
  createSourceLog((line) => lines.push(line))(new Map([['Mic', inputOf('track-1', 'Webcam', 'usb-2')]]), {});
  expect(lines).toEqual([
    expect.stringContaining('requestedDeviceId=usb-2 actualDeviceId=usb-1 requestedDeviceMatch=false'),
    '[audio-source] WARNING requested device usb-2 but captured usb-1 for channel "Webcam".',
  ]);
});

test('a sound that would reach the mix twice is logged once', () => {
  const lines: string[] = [];
  const log = createMixLog(
    (line) => lines.push(line),
    'all',
    () => true,
  );
  const route = (id: string, input: SoundInput, sends = [MASTER_BUS]): BroadcastRoute => ({
    id,
    type: 'microphone',
    input,
    mono: false,
    sends,
    isHeldBack: false,
    isInPreview: false,
    isBeforeFader: false,
    fadeSeconds: 0,
  });
  const twice = inputOf('same-track', 'Mixer');
  // `Held` has no sends, so it gets no entry line. The `routeCount=2` below counts the channels
  // that share a track, not the three routes.
  const routes = [route('Mic', twice), route('Desk', twice), route('Held', inputOf('other', ''), [])];
  const channels = { Mic: { gain: 78, muted: true } };
  log.routes(routes, channels);
  // The same routes again must add nothing, not even a second warning.
  log.routes(routes, channels);
  expect(lines.filter((line) => line.includes('WARNING'))).toEqual([
    '[audio-routing] WARNING the same track same-track enters Master 2 times (duplicate route): Mic, Desk.',
  ]);
  const entries = () => lines.filter((line) => line.includes('routeCount='));
  expect(entries()).toEqual([
    expect.stringMatching(/channelId=Mic .* deviceId=usb-1 muted=true soloed=false gain=78 routeCount=2$/),
    expect.stringMatching(/channelId=Desk .* routeCount=2$/),
  ]);
  // The routing has changed, but `Mic` and `Desk` carry the same tracks as before, so only `Late`
  // gets an entry.
  log.routes([...routes, route('Late', inputOf('third', ''))], channels);
  expect(entries().slice(2)).toEqual([expect.stringContaining('channelId=Late ')]);
});

test('a fader moved by a held key is logged once, when it rests; each mute at once', () => {
  // Must precede `createMixLog`, which starts its minute interval at once.
  vi.useFakeTimers();
  const lines: string[] = [];
  const log = createMixLog(
    (line) => lines.push(line),
    'all',
    () => true,
  );
  let actual = 1;
  const move = (gain: number, muted = false) =>
    log.fader('Mic', { channel: { gain, muted }, target: muted ? 0 : 1, measure: () => ({ actual, level: 0 }) });
  move(75);
  // Each step comes 33 ms after the last and restarts the 500 ms wait, so only the first position,
  // 75, is logged here.
  for (let gain = 74; gain >= 30; gain--) {
    move(gain);
    vi.advanceTimersByTime(33);
  }
  expect(lines.splice(0)).toEqual([expect.stringContaining('requestedUiGain=75')]);
  actual = 0.4;
  // Another channel has changed meanwhile.
  move(30);
  // The repeated 30 has not restarted the wait, which ends after 467 ms more. The gain is measured
  // only then, hence 0.400.
  vi.advanceTimersByTime(500);
  expect(lines.splice(0)).toEqual([expect.stringMatching(/requestedUiGain=30 .*actualUserGainNodeValue=0\.400/)]);

  // The first move to 31 is still waiting when the mute cancels it, which leaves two lines: muted
  // and unmuted.
  for (const muted of [false, true, false]) move(31, muted);
  vi.advanceTimersByTime(500);
  expect(lines.filter((line) => / (un)?muted - /.test(line))).toHaveLength(2);
  vi.useRealTimers();
});

test('on air, each minute has a line with what the mix has lost', () => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { visibilityState: 'visible', hasFocus: () => true });
  const lines: string[] = [];
  let isOnAir = true;
  const log = createMixLog(
    (line) => lines.push(line),
    'all',
    () => isOnAir,
  );
  // 150 ms is above the limit of 100 and counts as `renderer-delay`, the others as
  // `render-behind`. Together 3 × 40 = 120 ms of 60,000, or 2000 ppm.
  for (const pageLateMs of [0, 150, 0]) log.lost({ lostMs: 40, pageLateMs });
  const nextMinute = () => {
    // Drops the lines written at each loss, so that only the minute's summary is compared.
    lines.length = 0;
    vi.advanceTimersByTime(60_000);
    return lines.join();
  };
  expect(nextMinute()).toBe('[audio-clock] 60s: lost=120ms (2000ppm) losses=3 [render-behind=2 renderer-delay=1]');
  expect(nextMinute()).toBe('[audio-clock] 60s: lost=0ms (0ppm) losses=0 [none]');
  isOnAir = false;
  expect(nextMinute()).toBe('');
  log.stop();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
