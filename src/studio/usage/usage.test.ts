/*
 * Runs the usage tracking against a real store, with a fake page, storage and bridge, under fake
 * timers. Tests patch the store or call `tell`, advance the clock, and then compare what the
 * bridge was given in `said`. The map in `stored` outlives a single `start`, so a second `start`
 * in the same test plays the next page that finds what the previous one left behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BroadcastReport, UsageEvent, UsageSession } from '../../../bridge/app/analytics';
import type { TextSource } from '../composition';
import { createStore, patch, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createUsage } from './createUsage';

/**
 * Name and content both contain "words", the string that the privacy check looks for in everything
 * sent.
 */
const text = (id: string, fields: Partial<TextSource> = {}) =>
  ({
    id,
    name: 'My words',
    content: 'My words',
    visible: true,
    style: {},
    x: 0,
    y: 0,
    w: 9,
    h: 9,
    ...fields,
  }) as TextSource;

/**
 * The fake storage looks this variable up on each call, so a test can swap the whole map to go
 * back to an earlier moment.
 */
let stored: Map<string, string>;
/**
 * `online` sets the answer of the network check, while `accepts` sets whether the service takes
 * what it is given. Tests can change both after `start`.
 */
let online: boolean;
let accepts: boolean;
let said: { events: UsageEvent[]; sessions: UsageSession[]; reports: BroadcastReport[] };
beforeEach(() => {
  // Must come before `start`, so that timers and times of the tracking follow the fake clock.
  vi.useFakeTimers();
  stored = new Map();
  online = true;
  accepts = true;
  said = { events: [], sessions: [], reports: [] };
});
afterEach(() => void vi.useRealTimers());

const start = (userId = 'ada') => {
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const page = Object.assign(new EventTarget(), {
    navigator: { onLine: true },
    document: { visibilityState: 'visible', hasFocus: () => false },
  });
  // An object rather than a plain flag, so that a test can change it after `start` and the
  // callback sees the new value.
  const isPreset = { isLoading: false };
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  };
  // Does nothing until the tracking registers its listener through `onQuit`.
  let quit: (payload?: unknown) => void = () => {};
  const answer = async () => ({ ok: accepts });
  const usage = createUsage({
    store,
    userId,
    token: () => 'token',
    onAir: () => store.getState(),
    webinarLayout: () => 'gallery',
    isLoadingPreset: () => isPreset.isLoading,
    hasFocusBeside: () => true,
    storage: storage as unknown as Storage,
    page: page as unknown as Window,
    bridge: {
      network: { health: async () => ({ online, latencyMs: 1, checkedAt: 0, source: 'host' }) },
      analytics: {
        // Events are recorded even if the answer is a refusal, so `said` shows what was offered,
        // not what was accepted.
        events: ({ events }) => {
          said.events.push(...events);
          return answer();
        },
        // Drafts are answered but not recorded, here and for broadcasts, so the expected lists
        // hold final messages only.
        session: ({ session, draft }) => {
          if (!draft) said.sessions.push(session);
          return answer();
        },
        broadcast: ({ report, draft }) => {
          if (!draft) said.reports.push(report);
          return answer();
        },
        onQuit: (listener) => {
          quit = listener;
          return () => {};
        },
      },
    } as Parameters<typeof createUsage>[0]['bridge'],
  });
  const goVero = (veroStreamId: string) =>
    patch(store, { isVero: true, isStartingVero: false, veroStreamId, recoveryBanner: null });
  /** As the recovery and the end of a broadcast leave the state. */
  const stop = (veroEndReason: string) => patch(store, { isVero: false, veroStreamId: '', veroEndReason });
  const recover = () => patch(store, { recoveryBanner: { phase: 'recovering', message: '' } });
  return {
    ...usage,
    store,
    isPreset,
    goVero,
    stop,
    recover,
    quit: () => quit(),
    hide: () => page.dispatchEvent(new Event('pagehide')),
  };
};
const names = () => said.events.map(({ name }) => name);
const ends = () => said.reports.map(({ streamId, endReason }) => [streamId, endReason]);
/**
 * The async variant also lets promises settle between timers, which the sending needs because the
 * bridge answers asynchronously.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

test('a source counts as new once, and no text of the operator is sent', async () => {
  const { store, isPreset } = start();
  patch(store, { textSources: [text('one')] });
  patch(store, { textSources: [] });
  // The same id comes back after its removal and must not count as new.
  patch(store, { textSources: [text('one')] });
  // A copy that names another source as its owner is no new source either.
  patch(store, { textSources: [text('one'), text('copy', { mediaOwnerId: 'one' })] });
  isPreset.isLoading = true;
  patch(store, { textSources: [text('of a preset')] });
  isPreset.isLoading = false;
  // The preset is loaded by now, and moving one of its sources must not make it count as added.
  patch(store, { textSources: [text('of a preset', { x: 5 })] });
  // The sources that come along with a switch of the system are not added by the operator, so only
  // the switch is expected.
  patch(store, { system: 'varbinar', activeScene: 'another', textSources: [text('of the webinar')] });
  await seconds(16);
  expect(said.events).toMatchObject([
    { name: 'source.added', props: { kind: 'text', vero: false } },
    { name: 'system.switched', props: { to: 'varbinar' } },
  ]);
  expect(JSON.stringify(said)).not.toContain('words');
});

test('recoveries belong to the same broadcast, and each of its streams ends with its own reason', async () => {
  const { store, goVero, stop, recover } = start();
  patch(store, { isStartingVero: true });
  goVero('first');
  await seconds(20);
  // The banner goes up before the stream stops, which marks the stop as part of a recovery and not
  // as the end.
  recover();
  stop('MEDIA_SERVER_FAILURE');
  patch(store, { isStartingVero: true });
  goVero('second');
  await seconds(3);
  stop('USER_STOPPED');
  await seconds(20);
  // Two streams give one confirmation and one stop, yet two reports.
  expect(names()).toEqual(['vero.confirmed', 'vero.reconnecting', 'vero.stopped']);
  expect(said.events.at(-1)).toMatchObject({ streamId: 'second', props: { reason: 'USER_STOPPED' } });
  expect(ends()).toEqual([
    ['first', 'MEDIA_SERVER_FAILURE'],
    ['second', 'USER_STOPPED'],
  ]);
  // The first stream ran for 20 seconds; the 3 seconds of the second belong to its own report.
  expect(said.reports[0]?.usage).toMatchObject({ twoScreens: { onSeconds: 20 }, reconnects: 1 });
});

test('the opening of a webinar is reported once, even if another page takes over', async () => {
  const { store } = start();
  const room = (state: string) => ({ remoteProduction: { id: 'p1', webinar: { enabled: true, state } } });
  patch(store, room('open') as Partial<StudioState>);
  patch(store, room('closed') as Partial<StudioState>);
  patch(store, room('open') as Partial<StudioState>);
  await seconds(16);
  // The first sight of an open room gives no event, since it may have been opened elsewhere. Only
  // the change from closed to open does.
  expect(names()).toEqual(['webinar.closed', 'webinar.opened']);
});

test.each([
  ['USER_STOPPED', 'vero.canceled'],
  ['', 'vero.failed'],
])('a start that ends with %j is %s', async (reason, name) => {
  const { store } = start();
  patch(store, { isStartingVero: true });
  patch(store, { isStartingVero: false, veroEndReason: reason });
  await seconds(16);
  expect(names()).toEqual([name]);
});

test('without a network all events wait, and each is sent once', async () => {
  const { tell, goVero, stop } = start();
  online = false;
  goVero('first');
  stop('INGEST_CONNECTION_LOST');
  goVero('second');
  stop('USER_STOPPED');
  for (let count = 0; count < 120; count++) tell({ name: 'drawing.stroke', props: {} });
  await seconds(120);
  expect([said.events, said.reports]).toEqual([[], []]);
  online = true;
  await seconds(60);
  // Exactly 120, so a lost stroke and one sent twice would both fail here.
  expect(names().filter((name) => name === 'drawing.stroke')).toHaveLength(120);
  expect(ends()).toEqual([
    ['first', 'INGEST_CONNECTION_LOST'],
    ['second', 'USER_STOPPED'],
  ]);
});

test('events that a page could not send are sent by the next one of the same account', async () => {
  const first = start();
  first.goVero('stream');
  await seconds(20);
  first.tell({ name: 'drawing.stroke', props: {} });
  accepts = false;
  first.hide();
  // Told after the page was hidden, so it must not turn up among the names that the next start
  // sends.
  first.tell({ name: 'drawing.cleared', props: {} });
  accepts = true;
  // The refused attempts were recorded as well and have to go before the next page is judged.
  said = { events: [], sessions: [], reports: [] };

  // Copied before the other account starts, as its page writes to the same keys. The copy is put
  // back for the last start.
  const left = new Map(stored);
  const other = start('bea');
  await seconds(16);
  expect([said.events, said.reports]).toEqual([[], []]);
  other.dispose();

  said.sessions = [];
  stored = left;
  start();
  await seconds(16);
  expect(said.sessions).toMatchObject([{ phase: 'close', streamIds: ['stream'] }, { phase: 'start' }]);
  expect(names()).toEqual(['drawing.stroke']);
  expect(ends()).toEqual([['stream', 'app_closed']]);
});

test('a session whose Studio was killed is closed by the next start, as it was last seen', async () => {
  const killed = start();
  killed.tell({ name: 'settings.opened', props: { section: 'audio' } });
  await seconds(20);
  const left = new Map(stored);
  await seconds(300);
  stored = left;
  said.sessions = [];
  start();
  // Read without advancing the clock, so both sessions must have been handed over during `start`
  // itself.
  const [closed, started] = said.sessions;
  // The copy was taken after 20 seconds, but the session in it was last saved at 10. The 300
  // seconds that followed are lost with the replaced map.
  expect(closed).toMatchObject({ phase: 'close', endedAt: closed?.lastSeenAt, durationSeconds: 10, actions: 1 });
  expect(started).toMatchObject({ phase: 'start', endedAt: null });
  expect(started?.sessionId).not.toBe(closed?.sessionId);
});

test.each([
  { reason: 'INGEST_CONNECTION_LOST', props: { reason: 'INGEST_CONNECTION_LOST', during: 'vero' } },
  { reason: 'USER_STOPPED', props: { reason: 'USER_STOPPED' } },
])('the end of a broadcast says whether it failed: $reason', async ({ reason, props }) => {
  const { goVero, stop } = start();
  goVero('stream');
  stop(reason);
  await seconds(20);
  expect(said.events.at(-1)?.props).toEqual(props);
});

test.each([
  ['a sign-out', 'signed_out'],
  ['a quit', 'app_closed'],
])('%s ends everything at once, the session last, and nothing follows', async (_, reason) => {
  const { goVero, tell, dispose, quit } = start();
  goVero('stream');
  tell({ name: 'settings.opened', props: { section: 'audio' } });
  if (reason === 'app_closed') quit();
  // After a quit this is a second ending, and it must not repeat the stop, the report or the
  // closed session.
  dispose();
  tell({ name: 'drawing.cleared', props: {} });
  await seconds(60);
  expect(names()).toEqual(['vero.confirmed', 'settings.opened', 'vero.stopped']);
  expect(said.events.at(-1)).toMatchObject({ streamId: 'stream', props: { reason } });
  expect(ends()).toEqual([['stream', reason]]);
  expect(said.sessions.map(({ phase }) => phase)).toEqual(['start', 'close']);
  expect(said.sessions.at(-1)).toMatchObject({ streamIds: ['stream'], screens: { 'settings:audio': 1 }, actions: 3 });
});

// In the last draft, 1e15 lies in the future and passes the age check, so it is dropped because
// its `usage` is no record.
test.each([
  'no JSON',
  '[]',
  '{"userId":"ada","list":[null,{"savedAt":"x"},{"savedAt":1e15,"report":{"streamId":"one","usage":7}}]}',
])('a damaged draft does not hold up others: %s', async (draft) => {
  stored.set('varnelo.analytics.broadcastDrafts.v3', draft);
  const { goVero, stop } = start();
  goVero('stream');
  stop('USER_STOPPED');
  await seconds(1);
  expect(ends()).toEqual([['stream', 'USER_STOPPED']]);
});

test('a heartbeat reports the time of use, every quarter of an hour and after a sleep', async () => {
  start();
  await seconds(901);
  expect(said.sessions.map(({ phase }) => phase)).toEqual(['start', 'heartbeat']);
  // Moves the clock by ten minutes without running timers, as a sleeping computer would. The
  // active time must stay near 903 seconds and leave the gap out.
  vi.setSystemTime(Date.now() + 600_000);
  await seconds(2);
  expect(said.sessions).toHaveLength(3);
  expect(said.sessions.at(-1)?.activeSeconds).toBeLessThan(910);
  expect(said.sessions.at(-1)?.activeSeconds).toBeGreaterThan(890);
});
