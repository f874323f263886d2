import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { endShowAfterSleep } from './afterSleep';
import { MICROPHONES_MUTED } from './broadcast';
import { createTestBroadcast } from './broadcast/broadcast.fixture';
import type { CameraSource } from './composition';
import { createNotices, noContribution, openNotices, patch, type StudioState, wasLostForGood } from './runtime';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Production = NonNullable<StudioState['remoteProduction']>;

/** `atService` is the production as the service has it after the sleep. */
const setUp = (runtime: 'desktop' | 'web', state: Partial<StudioState> = {}, atService?: Production) => {
  const studio = createTestBroadcast({
    channels: {
      Mic: { gain: 80, muted: false },
      Piano: { gain: 80, muted: false, type: 'daw-audio' },
      Film: { gain: 80, muted: false, type: 'media-audio' },
      Master: { gain: 75, muted: false },
    },
    networkHealth: { online: true, checkedAt: 0, latencyMs: 1, source: 'test' },
    cameraSources: [{ id: 'c', visible: true } as CameraSource],
    ...state,
  });
  // Does nothing until `endShowAfterSleep` registers its listener through `onSlept`. The returned
  // `wake` therefore looks this variable up at each call.
  let wake = (_ms: number) => {};
  const heard: string[] = [];
  endShowAfterSleep({
    store: studio.store,
    host: {
      onSlept: (listener) => {
        wake = listener;
        return () => {};
      },
      sleepHandled: () => heard.push('handled'),
    },
    runtime,
    runEvery: (ms, run) => {
      const timer = setInterval(run, ms);
      return () => clearInterval(timer);
    },
    broadcast: { endAfterSleep: () => studio.endAfterSleep('Over.') },
    recording: { endAfterSleep: () => heard.push('recording ended') },
    guests: {
      actions: {
        refreshMediaRelays: async () => {
          heard.push('asking');
          // Imitates a network that is not back at once: asking fails until `heard` has four
          // entries. With 'recording ended', 'asking' and 'handled' before it, the second 'asking'
          // is the fourth entry and succeeds. An additional entry in `heard` would shift this.
          if (heard.length < 4) throw new Error('No network yet.');
          // Only a successful question brings in the service's view of the production, which may
          // differ from what the Studio knew before the sleep.
          if (atService) patch(studio.store, { remoteProduction: atService });
        },
        closeWebinarRoom: async () => void heard.push('closing'),
      },
    },
    contributor: { actions: { disconnectProductionContribution: async () => void heard.push('left') } },
    notices: createNotices(studio.store),
  });
  // The names come in the order in which the channels were set up, so the tests can compare whole
  // lists.
  const muted = () =>
    Object.entries(studio.state().channels)
      .filter(([, channel]) => channel.muted)
      .map(([name]) => name);
  return { ...studio, wake: (ms: number) => wake(ms), heard, muted };
};

test('after a sleep nothing goes on without a press: not the show, not the recording, and no microphone', async () => {
  const studio = setUp('desktop');
  await studio.goOnAir();
  studio.wake(120_000);
  // `Film` plays media and `Master` is the sum, so both stay on. `Piano` is muted like a
  // microphone.
  expect(studio.muted()).toEqual(['Mic', 'Piano']);
  await studio.pass(120_000);
  expect(studio.state()).toMatchObject({ isVero: false, recoveryBanner: null, veroFailure: { message: 'Over.' } });
  // After two more minutes `stream-1` is still the only stream ever opened, so nothing has
  // reconnected by itself. 'handled' comes after the recording has ended.
  expect([studio.heard, studio.world.opened]).toEqual([['recording ended', 'handled'], ['stream-1']]);

  studio.world.prompt.add('delete');
  studio.restartBroadcast();
  await studio.pass(2000);
  await studio.confirm();
  expect(studio.world.requested?.destinations).toMatchObject([{ id: 'hall' }, { id: 'web' }]);
});

// `veroEndReason` falls back to `code` only where a row leaves it out. The empty string in the
// first row is a value of its own and is kept.
test.each([
  // Without a reason the start has simply failed, and the show is recorded.
  { what: 'the network is not back yet', code: undefined, veroEndReason: '' },
  { what: 'another Studio has the show', code: 'VERO_OPEN_ON_ANOTHER_DEVICE' },
])('a show is restarted after a sleep, but $what', async ({ what, code, veroEndReason = code }) => {
  const studio = setUp('desktop');
  await studio.goOnAir();
  studio.wake(120_000);
  studio.world.prompt.add('delete');
  studio.restartBroadcast();
  await studio.pass(2000);
  await studio.answer('ingest', { message: what, code });
  expect(studio.state()).toMatchObject({ isStartingVero: false, veroEndReason });
});

test.each<[string, Partial<StudioState>, string[]]>([
  [
    'a guest elsewhere has left, and is muted',
    { contributorSession: { ...noContribution, phase: 'vero' } },
    ['Mic', 'Piano'],
  ],
  ['a show that went on in the room is over', { veroEndReason: 'MEDIA_SERVER_FAILURE' }, ['Mic', 'Piano']],
  ['a Studio that nobody hears stays as it is', {}, []],
])('after a sleep %s', (_what, state, muted) => {
  const studio = setUp('desktop', state);
  studio.wake(120_000);
  expect(studio.muted()).toEqual(muted);
  // Holds in the second row too, although its state begins with `MEDIA_SERVER_FAILURE`: after a
  // sleep the show no longer counts as lost for good.
  expect(wasLostForGood(studio.state())).toBe(false);
  expect(studio.heard.includes('left')).toBe('contributorSession' in state);
});

test('a lost show that was just being restarted waits for another press after a sleep', async () => {
  const studio = setUp('desktop');
  await studio.goOnAir();
  // Puts the Studio in the middle of a restart. The expectation follows `wake` without any time
  // passing, so the restart must be given up at once.
  patch(studio.store, { isVero: false, isStartingVero: true, veroEndReason: 'MEDIA_SERVER_FAILURE' });
  studio.wake(120_000);
  expect(studio.state()).toMatchObject({ isStartingVero: false, veroFailure: { message: 'Over.' } });
});

test('a sleep beside the webinar of another Studio leaves it open, and speaks of no camera', async () => {
  const remoteProduction = { id: 'p', status: 'open', isLeading: false, webinar: { enabled: true, state: 'open' } };
  const studio = setUp('desktop', { isRecordingLocal: true, remoteProduction } as unknown as StudioState);
  // This is longer than ten minutes, which would close a webinar that this Studio leads. Here
  // `isLeading` is false, so the service is not even asked.
  studio.wake(700_000);
  await studio.pass(1000);
  expect(studio.heard).toEqual(['recording ended', 'handled']);
  // The whole text is compared, so an added sentence about the camera would fail the test.
  expect(studio.state().noticeModal?.text).toBe(MICROPHONES_MUTED);
});

/** The service has closed the room itself, or this Studio does. */
test.each(['open', 'closed'] as const)(
  'an open webinar stays for ten minutes without its camera, and is then closed as soon as the network is back (%s at the service)',
  async (state) => {
    const remoteProduction = { id: 'p', status: 'open', webinar: { enabled: true, state: 'open' } };
    // What the service reports once it can be reached. Both rows expect the same calls, 'closing'
    // included.
    const atService = { id: 'p', webinar: { enabled: state === 'open', state } } as Production;
    const onStage = { system: 'varbinar', remoteProduction, screenShares: [{ id: 's', visible: true }] };
    const studio = setUp('desktop', onStage as unknown as StudioState, atService);
    const notices = () => openNotices(studio.state()).map(({ title }) => title);
    // Looks at the first open notice only, which is the one about the sleep. The sentence about
    // the screen must go once the webinar is closed.
    const isTold = () => openNotices(studio.state())[0]?.text?.includes('still see your screen');
    studio.wake(120_000);
    await studio.pass(10_000);
    expect(isTold()).toBe(true);
    expect(studio.state().cameraSources).toMatchObject([{ visible: false }]);
    expect(notices()).toEqual(['The computer was asleep']);
    // `splice(0)` compares the entries and also empties the list. The count in
    // `refreshMediaRelays` thus starts again, and its first question after the long sleep fails.
    expect(studio.heard.splice(0)).toEqual(['recording ended', 'handled']);
    studio.wake(700_000);
    await studio.pass(60_000);
    // 'handled' comes between the two questions, so the sleep counts as handled before the network
    // is back. The room is closed only after the second question has succeeded.
    expect(studio.heard).toEqual(['recording ended', 'asking', 'handled', 'asking', 'closing']);
    expect(notices()).toEqual(['The computer was asleep', 'The webinar is closed']);
    expect(isTold()).toBe(false);
  },
);

test('a webinar with which another Studio has gone on during the sleep stays open', async () => {
  const remoteProduction = { id: 'p', webinar: { enabled: true, state: 'open' } } as Production;
  // Before the sleep the production says nothing of `isLeading`. The service's answer sets it to
  // false, so there is no 'closing' at the end.
  const studio = setUp('desktop', { system: 'varbinar', remoteProduction }, { ...remoteProduction, isLeading: false });
  studio.wake(700_000);
  await studio.pass(60_000);
  expect(studio.heard).toEqual(['recording ended', 'asking', 'handled', 'asking']);
  expect(openNotices(studio.state())).toMatchObject([{ title: 'The computer was asleep' }]);
});

test('in a browser, a jump of the clock ends the show only if the connection breaks, too', async () => {
  const studio = setUp('web');
  await studio.goOnAir();
  const jump = async () => {
    // Moves the clock without firing any timer, as a sleep does. The second that follows lets the
    // timers run and meet the gap.
    vi.setSystemTime(Date.now() + 300_000);
    await studio.pass(1000);
  };
  await jump();
  await studio.pass(120_000);
  // The connection weakens two minutes after the first jump, too late to be blamed on it, and the
  // show goes on. It is still degraded at the second jump, and this time the show ends.
  patch(studio.store, { recoveryBanner: { phase: 'degraded', message: '' } });
  await studio.pass(2000);
  expect(studio.state().isVero).toBe(true);
  await jump();
  expect(studio.state()).toMatchObject({ isVero: false, veroFailure: { message: 'Over.' } });
});

test.each<[string, Partial<StudioState>]>([
  ['the room', { unreached: ['room'] }],
  ['a guest', { unreached: ['production:ana'] }],
])('in a browser, a webinar whose line to %s breaks after a sleep goes on without its host', async (_whom, loss) => {
  const remoteProduction = { id: 'p', status: 'open', webinar: { enabled: true, state: 'open' } };
  const studio = setUp('web', { system: 'varbinar', remoteProduction } as unknown as StudioState);
  // The line breaks and returns once without any sleep. This must mute nothing, which shows that a
  // break alone is not enough.
  patch(studio.store, loss);
  patch(studio.store, { unreached: [] });
  expect(studio.muted()).toEqual([]);
  vi.setSystemTime(Date.now() + 300_000);
  // The half second places the break between two full seconds. It lasts 100 ms and must count all
  // the same.
  await studio.pass(5500);
  // The line is back before the next second.
  patch(studio.store, loss);
  await studio.pass(100);
  patch(studio.store, { unreached: [] });
  expect([studio.muted(), studio.state().cameraSources]).toMatchObject([['Mic', 'Piano'], [{ visible: false }]]);
});

test('in a browser, the recovery that a sleep has caused does not bring the show back', async () => {
  const studio = setUp('web');
  await studio.goOnAir();
  studio.world.prompt.add('ingest').add('offer').add('delete');
  vi.setSystemTime(Date.now() + 300_000);
  await studio.pass(1500);
  // The stream is reported as finished while the clock has just jumped. Without the sleep, a
  // recovery could now open a second stream. `world.opened` shows that none was opened in the next
  // two minutes.
  await studio.hear((socket) => socket.onStreamFinished({}));
  await studio.pass(120_000);
  expect(studio.state()).toMatchObject({ isVero: false, recoveryBanner: null, veroFailure: { message: 'Over.' } });
  expect([studio.muted(), studio.world.opened]).toEqual([['Mic', 'Piano'], ['stream-1']]);
});
