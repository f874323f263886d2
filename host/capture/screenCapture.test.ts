/*
 * Drives the capture handlers through bridge channels, as the Studio page does, against a fake
 * desktop, fake displays and fake time. The host that a test starts holds the state that its fakes
 * read at each call, so a test can hang lookups or move the window halfway through. It also
 * records the questions that reach the desktop and the messages pushed to the page, which show
 * what the handlers did besides answering. The last tests call the helpers for mirrored screens
 * directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MirroredScreens } from '../../bridge/devices/desktop';
import { mainWindowBridge } from '../../bridge/mainWindow';
import {
  createSignal,
  type DesktopQuestion,
  type DesktopSource,
  type Page,
  type StudioWindow,
} from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { displaysUnder, normalizeSharedSourceIds } from './mirroredScreens';
import { registerScreenCapture } from './screenCapture';

/**
 * Every area starts at the top and is 1080 high, so just the horizontal position and width differ.
 */
const area = (x: number, width = 1920) => ({ x, y: 0, width, height: 1080 });
/**
 * Two displays side by side: left covers x from 0 to 1920, right from 1920 to 3840.
 */
const DISPLAYS = ['left', 'right'].map((id, index) => ({
  id,
  connector: id,
  bounds: area(index * 1920),
  workArea: area(0),
  isPrimary: index === 0,
}));
/**
 * Two screens and one window: the three names that an unhindered lookup returns.
 */
const SOURCES: DesktopSource[] = [
  ...DISPLAYS.map(({ id, bounds }) => ({ id: `screen:${id}`, name: id, displayId: id, target: { area: bounds } })),
  { id: 'window:7:0', name: 'Clock', target: { window: 7 } },
];
const NO_GRANT = { ok: false, reason: 'denied (video request without a prepared source grant)' };

/**
 * The fakes close over the same object that the test receives, so a change to `hanging` or
 * `bounds` takes effect at their next call.
 */
const startHost = () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  // The sender is compared by identity, so another empty object counts as a different page.
  const studio = {} as Page;
  const moved = createSignal();
  const host = {
    bounds: area(0),
    /** While this is a list, lookups wait in it. */
    hanging: undefined as (() => void)[] | undefined,
    questions: [] as DesktopQuestion[],
    openStills: 0,
    closePicker: () => bridge.message('desktop:release-sources', undefined, studio),
    pushed: [] as MirroredScreens[],
    moved: moved.emit,
    // Being async, this turns a direct answer or a thrown error into a promise as well.
    ask: async (channel: string, payload?: unknown, sender = studio) => bridge.call(channel, payload, sender),
    choose: (sourceId: string) =>
      host.ask('screen-capture:prepare-source', { sourceId, requestId: 'cap-1', generation: 1 }),
    capture: (audioRequested = false) => host.ask('screen-capture:display-media', { audioRequested }),
  };
  // The question is recorded before any waiting, so hung lookups are counted too. A lookup that
  // has begun to wait stays hung until its own callback runs, even if `hanging` is unset
  // meanwhile. `onlyId` is ignored here: asking for a closed window still returns the Clock
  // window, and the code under test must notice that the id differs.
  const list = async (question: DesktopQuestion) => {
    host.questions.push(question);
    if (host.hanging) await new Promise<void>((goOn) => host.hanging?.push(goOn));
    return SOURCES.filter(({ id }) => question.types.some((type) => id.startsWith(type)));
  };
  registerScreenCapture({
    bridge,
    desktop: {
      list,
      openStills: () => {
        // Counts the stills that are open now, not how often they were opened: 0 means that each
        // one has been closed again.
        host.openStills += 1;
        return { list, close: () => void host.openStills-- };
      },
      capture: async ({ id }) => `pictures of ${id}`,
      releaseCapture: () => {},
      endCaptures: () => false,
    },
    displays: { list: () => DISPLAYS, onChanged: createSignal().listen },
    mainWindow: {
      current: () => ({ bounds: () => host.bounds }) as StudioWindow,
      isPage: (sender) => sender === studio,
      push: (_channel, payload) => host.pushed.push(payload as MirroredScreens),
      onBoundsChanged: moved.listen,
    },
    origin: 'http://studio.localhost',
    log: { info: () => true, warn: () => true },
  });
  return host;
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// A choice lasts 20 seconds, tried one millisecond before and after the limit. The second capture
// is refused in both rows, because the first one uses the choice up.
test.each([
  [19_999, { ok: true, address: 'pictures of window:7:0' }],
  [20_001, NO_GRANT],
])('one capture is allowed %i ms after the choice', async (afterMs, answer) => {
  const host = startHost();
  await host.choose('window:7:0');
  vi.advanceTimersByTime(afterMs);
  expect(await host.capture()).toEqual(answer);
  expect(await host.capture()).toEqual(NO_GRANT);
  // The choice made the one lookup. The captures did not ask the desktop again.
  expect(host.questions).toEqual([{ types: ['window'], onlyId: 'window:7:0' }]);
});

// If the failed choice left the earlier one standing, the next capture would show the left screen,
// which is no longer what was chosen.
test('choosing a closed window also cancels the previous choice', async () => {
  const host = startHost();
  await host.choose('screen:left');
  expect(await host.choose('window:8:0')).toEqual({ ok: false, reason: 'source not found' });
  expect(await host.capture()).toEqual(NO_GRANT);
});

test('a reset cancels the choice, but a request with sound or from another page does not', async () => {
  const host = startHost();
  await host.choose('window:7:0');
  // A request with sound gets a screen although a window was chosen, and leaves that choice
  // unused.
  expect(await host.capture(true)).toEqual({ ok: true, address: 'pictures of screen:left' });
  expect(await host.ask('screen-capture:display-media', {}, {} as Page)).toMatchObject({ ok: false });
  // No lookup is running here, so the `true` comes from the stored choice. The second reset finds
  // nothing left.
  expect(await host.ask('screen-capture:reset', { reason: 'test' })).toEqual({ ok: true, wasInFlight: true });
  expect(await host.ask('screen-capture:reset', { reason: 'test' })).toEqual({ ok: true, wasInFlight: false });
  expect(await host.capture()).toEqual(NO_GRANT);
});

test('hanging lookups are abandoned after 8 seconds, and do not block others', async () => {
  const host = startHost();
  host.hanging = [];
  // A choice, a capture with sound and a listing hang side by side. Each kind has its own guard,
  // so they do not refuse one another, but a second capture with sound or a second listing is
  // turned away.
  const hung = Promise.all([host.choose('screen:left'), host.capture(true), host.ask('desktop:sources')]);
  expect(await host.capture(true)).toEqual({ ok: false, reason: 'denied-busy (another lookup in flight)' });
  expect(await host.ask('desktop:source-names')).toEqual([]);
  // The async variant also lets promise callbacks run, which the timeouts need to become answers.
  await vi.advanceTimersByTimeAsync(8000);
  expect(await hung).toEqual([
    { ok: false, reason: 'source lookup timed out' },
    { ok: false, reason: 'denied-timeout' },
    [],
  ]);
  // The desktop now answers long after the deadline. The late result for the left screen must not
  // become a choice, which the refused capture below proves.
  for (const goOn of host.hanging) goOn();
  host.hanging = undefined;
  expect(await host.ask('desktop:source-names')).toHaveLength(3);
  expect(await host.capture()).toEqual(NO_GRANT);
});

test('after a reset, the end of the old lookup does not allow two new ones at once', async () => {
  const host = startHost();
  host.hanging = [];
  const first = host.ask('desktop:sources');
  // The reset frees the guard while the first lookup still hangs, so a second listing can start.
  await host.ask('screen-capture:reset', { reason: 'test' });
  void host.ask('desktop:sources');
  // Ends the first lookup alone. If its end also freed the guard that the second now holds, the
  // names lookup would run as a third question.
  host.hanging[0]?.();
  await first;
  expect(await host.ask('desktop:source-names')).toEqual([]);
  expect(host.questions).toHaveLength(2);
});

test('hanging thumbnails do not block the choice or the next picker', async () => {
  const host = startHost();
  await host.ask('desktop:sources');
  host.hanging = [];
  void host.ask('desktop:refresh-sources');
  // A lookup that is already waiting stays hung, while later ones answer at once.
  host.hanging = undefined;
  await host.choose('window:7:0');
  host.closePicker();
  expect(host.openStills).toBe(0);
  expect(await host.capture()).toMatchObject({ ok: true });
  expect(await host.ask('desktop:source-names')).toHaveLength(3);

  await host.ask('desktop:sources');
  // Ten seconds are twice the 5 seconds after which silent pickers are closed. Each refresh
  // restarts that time, so the same stills stay open throughout.
  for (let second = 0; second < 10; second++) {
    await vi.advanceTimersByTimeAsync(1000);
    expect(host.openStills).toBe(1);
    await host.ask('desktop:refresh-sources');
  }
});

// No refresh follows the first listing, so the stills close after 5 seconds without a message from
// the page.
test('thumbnails stop when their page no longer asks for them', async () => {
  const host = startHost();
  await host.ask('desktop:sources');
  await vi.advanceTimersByTimeAsync(5000);
  expect(host.openStills).toBe(0);
});

// A size of zero falls back to 1920 x 1080. Other sizes are limited: 10,000 becomes 4096 and 5
// becomes 16.
test.each([
  [0, 0, { width: 1920, height: 1080 }],
  [10_000, 5, { width: 4096, height: 16 }],
])('a still of %i x %i', async (width, height, thumbnailSize) => {
  const host = startHost();
  const answer = await host.ask('screen-capture:bootstrap-snapshot', { sourceId: 'screen:left', width, height });
  expect(host.questions).toMatchObject([{ thumbnailSize }]);
  // The fake sources have no thumbnail, so even a screen that exists ends in this refusal.
  expect(answer).toEqual({ ok: false, reason: 'source not found or empty thumbnail' });
});

test('the page is told immediately which shares show the Studio, and again when its window moves', async () => {
  const host = startHost();
  await host.choose('screen:left');
  await host.choose('screen:right');
  // A screen without a known display is reported in both messages, as it might show the Studio.
  // The window is left out of both.
  const sourceIds = ['screen:left', 'screen:right', 'screen:unknown', 'window:7:0'];
  await host.ask('app:set-excluded-from-capture', { excluded: true, sourceIds });
  // The first message is sent from `setImmediate`, which the fake timers hold back until here.
  vi.runAllTimers();
  // The bounds are still the same, so this move sends nothing: two messages are expected for three
  // occasions.
  host.moved();
  host.bounds = area(1920);
  host.moved();
  expect(host.pushed).toEqual([
    {
      sourceIds: ['screen:left', 'screen:unknown'],
      geometry: { content: area(0), displays: { 'screen:left': area(0) } },
    },
    {
      sourceIds: ['screen:right', 'screen:unknown'],
      geometry: { content: area(1920), displays: { 'screen:right': area(1920) } },
    },
  ]);
});

// The right display starts at 1920. The maximized window ends at 1928, and its 8 of 1936 pixels
// there do not count. The second window ends at 2020, and its 100 of 1000 pixels do. The third
// starts beyond 3840, where the displays end.
test.each([
  ['maximized, with its border on the neighbour', area(-8, 1936), ['left']],
  ['a tenth on the neighbour', area(1020, 1000), ['left', 'right']],
  ['beside every display', area(5000), []],
])('a window %s', (_name, window, under) => {
  expect(displaysUnder(window, DISPLAYS)).toEqual(under);
});

test('a page can report at most 16 shared screens', () => {
  const screens = Array.from({ length: 20 }, (_screen, number) => `screen:${number}`);
  // The window, the overlong id and the one with a line break are dropped, and the repeated
  // `screen:0` counts once. That leaves 20 screens, of which the first 16 are kept.
  const given = ['window:1:0', `screen:${'x'.repeat(65)}`, 'screen:a\nb', 'screen:0', ...screens];
  expect(normalizeSharedSourceIds(given)).toEqual(screens.slice(0, 16));
});
