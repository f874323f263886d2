/*
 * Runs `createReturns` against a real store, with `publishWhip` faked and time under the tests'
 * control. `sendShow` builds that world and returns handles on it. A test then fails a connection,
 * hangs up the transport or patches the store, advances the clock, and reads the outcome from
 * `unreached`, the count of publications or the limits set on the senders. Timers only move
 * through `pass`, so a step that waits for a retry has to advance them first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { emptyComposition } from '../../composition';
import type { RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { doGuestsSeePreview } from './receivers';
import { createReturns } from './returns';

/**
 * `vi.mock` is lifted above the imports, so the mock it refers to has to be created through
 * `vi.hoisted`.
 */
const { publishWhip } = vi.hoisted(() => ({ publishWhip: vi.fn() }));
// Everything else in the module stays real, so bitrate changes do run through
// `applySenderEncodingLimits` to the senders below.
vi.mock('../../webrtc', async (original) => ({ ...(await original<object>()), publishWhip }));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('MediaStream', Array);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The token must not be empty: `getsReturn` and `audienceTargetOf` both skip a target without one.
 */
const access = { authorization: { scheme: 'Bearer', token: 't' }, iceServers: [] };
const guest = (contributionId: string): RelayRecord => ({
  id: `production:${contributionId}`,
  name: contributionId,
  status: 'vero',
  stage: 'program',
  sourceType: 'mobile-device',
  contributionId,
  admissionStatus: 'approved',
  returnFeed: { whipUrl: `https://media.test/${contributionId}` },
  ...access,
});

/** A Studio that sends to the room of a webinar and to Ana. */
const sendShow = async () => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    system: 'varbinar',
    audiencePicture: { whipUrl: 'https://media.test/room', ...access },
    relays: [guest('ana')],
  });
  // Keyed by the last part of the address, such as `ana`. A new connection to the same end
  // overwrites the callback, so a test reaches the latest one.
  const lines = new Map<string, (state: RTCPeerConnectionState) => void>();
  const sender = (kind: string) => ({
    track: { kind },
    limits: [] as number[],
    getParameters: () => ({ encodings: [{}] }),
    async setParameters({ encodings }: { encodings: { maxBitrate: number }[] }) {
      this.limits.push(encodings[0]?.maxBitrate ?? 0);
    },
  });
  // All publications share this transport and these senders, so one `hangUp` hits the room and
  // every guest together.
  const transport = Object.assign(new EventTarget(), { state: 'connected' });
  const senders = [sender('video'), sender('audio')].map((one) => ({ ...one, transport }));
  /** `away`: the ends of addresses that do not answer. */
  const world = { away: [] as string[], published: 0 };
  publishWhip.mockImplementation(async ({ whipUrl }, { onConnectionStateChange }) => {
    const end = whipUrl.split('/').at(-1);
    // Thrown before the count, so `published` holds successful connections only.
    if (world.away.includes(end)) throw new Error('The media server does not answer.');
    world.published += 1;
    lines.set(end, onConnectionStateChange);
    return { peer: { getSenders: () => senders }, getStats: async () => new Map(), stop: () => {} };
  });
  const tap = () => ({ track: {}, dispose: () => {} }) as never;
  const returns = createReturns({
    store,
    host: undefined,
    token: () => 't',
    addLog: () => {},
    sound: { tapGuestBus: tap, tapMaster: tap },
    program: {
      onAir: createStore({ composition: emptyComposition(store.getState()) }) as never,
      createReturnRenderer: () =>
        ({ track: {}, stop: () => {}, onTrackReplaced: () => {}, recordSent: () => {} }) as never,
    },
  });
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  await pass(10);
  const hangUp = () => {
    // The state is set before the event, because the listener in `loseWhenHungUp` reads it.
    transport.state = 'closed';
    transport.dispatchEvent(new Event('statechange'));
  };
  return { store, world, lines, senders, hangUp, returns, pass, unreached: () => store.getState().unreached };
};

test('the state names whom the show does not reach, until it reaches them again or they have gone', async () => {
  const { store, world, lines, returns, pass, unreached } = await sendShow();
  expect(unreached()).toEqual([]);

  world.away = ['ana'];
  lines.get('ana')?.('failed');
  await pass(10);
  expect(unreached()).toEqual(['production:ana']);
  world.away = [];
  await pass(3000);
  expect(unreached()).toEqual([]);

  world.away = ['ana', 'room'];
  for (const change of lines.values()) change('failed');
  // Guests then get a smaller picture on a new connection, which does not stand either.
  for (let tries = 0; tries < 5; tries += 1) {
    // After two failures in a row the shared picture counts as lost, and guest feeds restart with
    // a picture of their own. Neither name may drop out during that change.
    await pass(3000);
    expect([...unreached()].sort()).toEqual(['production:ana', 'room']);
  }
  patch(store, { relays: [] });
  // No time passes here: the patch alone must remove a guest who is gone.
  expect(unreached()).toEqual(['room']);
  world.away = [];
  await pass(6000);
  expect(unreached()).toEqual([]);

  // The webinar is over, and the service ends the connection.
  world.away = ['room'];
  patch(store, { audiencePicture: null });
  // This failure comes after the picture has been ended, so it must not list the room again.
  lines.get('room')?.('failed');
  await pass(20_000);
  expect(unreached()).toEqual([]);
  returns.dispose();
});

test('after a server has hung up, the room and the guests who are still here are connected again', async () => {
  const { store, world, hangUp, returns, pass } = await sendShow();
  patch(store, { relays: [guest('ana'), guest('ben')] });
  await pass(10);
  const { published } = world;
  hangUp();
  // Still under the 2000 ms that `loseWhenHungUp` waits. Ben leaves within it, which cancels his
  // timer.
  await pass(1900);
  patch(store, { relays: [guest('ana')] });
  expect(world.published).toBe(published);
  await pass(200);
  // At 2100 ms the room and Ana have reconnected, hence two more.
  expect(world.published).toBe(published + 2);
  returns.dispose();
});

test('an address that is signed anew in each list interrupts neither the picture nor the sound of a guest', async () => {
  const { store, world, returns, pass } = await sendShow();
  const signed = (until: number) => {
    const to = (stream: string) => ({ whipUrl: `https://media.test/whip/?app=vero&stream=${stream}&until=${until}` });
    const relays = [{ ...guest('ana'), returnFeed: { ...to('ana'), picture: to('picture') } } as RelayRecord];
    patch(store, { audiencePicture: null, relays });
  };
  signed(1);
  await pass(100);
  const { published } = world;
  // Only `until` differs, so the looks compared in `follow` must stay equal.
  signed(2);
  await pass(100);
  expect(world.published).toBe(published);
  returns.dispose();
});

test('another bitrate does not interrupt the picture of the room', async () => {
  const { store, world, senders, returns, pass } = await sendShow();
  const { published } = world;
  patch(store, { quality: { ...store.getState().quality, videoBitrate: 2500, audioBitrate: 96 } });
  await pass(100);
  // 2500 and 96 kbps arrive as bits per second, once per sender.
  expect([world.published, ...senders.map(({ limits }) => limits)]).toEqual([published, [2_500_000], [96_000]]);
  returns.dispose();
});

test.each<[when: string, fields: Partial<StudioState>, isSeen: boolean]>([
  ['before the first TAKE', {}, true],
  ['after it', { programTakeEpoch: 1 }, false],
  ['on one screen', { studioScreenMode: 'single' }, false],
  ['without guests', { relays: [] }, false],
])('the guest room says whether guests see Preview %s', (_when, fields, isSeen) => {
  // `fields` comes last so that a row can replace even the guest list.
  expect(doGuestsSeePreview({ ...createDefaultStudioState(null), relays: [guest('ana')], ...fields })).toBe(isSeen);
});
