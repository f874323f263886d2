/*
 * Runs the Studio's RTMP input against a fake service, from the first stream key to the end of the
 * input. `openStudio` builds a production whose bridge answers from a mutable `service` object; a
 * test changes that object between steps, lets fake time pass and then reads the input, the
 * layers, the channels and the notices from the store. Where a connection matters, the worker or
 * the peer connection is replaced by one that fails at once and counts its attempts. Because
 * checks and retries run on timers, the advanced times are part of what is tested.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { KeptRtmpInput, RtmpInput } from '../../../../bridge/media/media';
import { findRtmpInput } from '../../remote';
import { openNotices, type StudioState } from '../../runtime';
import { createTestProduction } from '../production.fixture';
import type { FromReader } from './messages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
/**
 * Lets answers that are already under way arrive, while hardly any time passes.
 */
const settle = () => vi.advanceTimersByTimeAsync(10);

/**
 * `inputReady` also sets both status fields, so an answer never contradicts itself. The addresses
 * for playback are empty unless a test fills them in through `preview`.
 */
const answerOf = (streamId: string, streamKey: string, inputReady = false): RtmpInput => ({
  id: `third-party-rtmp-${streamId}`,
  streamId,
  streamKey,
  keyVersion: 1,
  name: 'OBS RTMP 1',
  inputReady,
  sourceType: 'external-rtmp',
  viewerLabel: '',
  ingestServerUrl: 'rtmp://media.test/live/',
  previewUrl: '',
  playbackUrl: '',
  whepPreviewUrl: '',
  authorization: null,
  inputStatus: inputReady ? 'receiving' : 'waiting',
  status: inputReady ? 'receiving' : 'waiting',
});

/** A Studio with a service that has at most one input. */
const openStudio = async (
  kept: KeptRtmpInput | null = null,
  start: Partial<StudioState> = {},
  refusal?: { message: string; status?: number },
) => {
  // The mocks read these fields at the moment of each call, so a change takes effect with the next
  // answer.
  const service = {
    key: 'key-1',
    streams: 0,
    isReceiving: false,
    losesAnswers: false,
    ended: [] as unknown[],
    /** The service leaves out everything that was not asked for. */
    isTerse: false,
    /** Without an address, nothing is received. */
    preview: {} as Partial<RtmpInput>,
    checks: 0,
    kept,
    refusal,
  };
  // A refusal comes before everything else. Otherwise `preview` overrides the basic answer, and a
  // terse answer blanks the server address last.
  const answer = async () => {
    if (service.refusal) return { ok: false as const, ...service.refusal };
    const relay = answerOf(`s${service.streams}`, service.key, service.isReceiving);
    return {
      ok: true as const,
      relay: { ...relay, ...service.preview, ...(service.isTerse && { ingestServerUrl: '' }) },
    };
  };
  const media: VarNeloBridge['media'] = {
    createObsRtmpRelay: () => {
      // Counted before the answer, so a refused request counts too, and the first input has the id
      // `s1`. The key does not change here; a test that wants another one sets it.
      service.streams += 1;
      return answer();
    },
    getThirdPartyRtmpStatus: async () => {
      service.checks += 1;
      const given = await answer();
      // When terse, a check leaves out the key as well, whereas creating an input or renewing its
      // key still returns one.
      return given.ok && service.isTerse ? { ...given, relay: { ...given.relay, streamKey: '' } } : given;
    },
    regenerateObsRtmpRelayKey: async () => {
      // The key changes before the answer can be lost, so after "No answer." the service already
      // expects the new one: key-7 becomes key-8.
      service.key = `key-${Number(service.key.slice(4)) + 1}`;
      return service.losesAnswers ? { ok: false as const, message: 'No answer.' } : answer();
    },
    rememberRtmpInput: (input) => {
      service.kept = input;
    },
    keptRtmpInput: async () => service.kept,
  };
  const stream = {
    endOwnedStream: async ({ streamId }: { streamId?: string }) => {
      if (service.refusal) return { ok: false as const, ...service.refusal };
      // Reached only without a refusal, so `ended` lists the inputs that are really over.
      service.ended.push(streamId);
      return { ok: true as const, status: 200, streamId: '', ended: true, alreadyEnded: false, raw: {} };
    },
  };
  const studio = createTestProduction({ media, stream }, start);
  await settle();
  const { store, guests } = studio;
  return {
    ...studio,
    service,
    actions: guests.actions,
    input: () => findRtmpInput(store.getState().relays),
    layers: () => store.getState().remoteSources.map(({ name, visible }) => `${name} ${visible ? 'shown' : 'hidden'}`),
    channels: () => Object.keys(store.getState().channels),
  };
};
/**
 * The input is created while nobody sends. The encoder begins afterwards, and three seconds are
 * enough for the Studio to notice it.
 */
const openWithInput = async () => {
  const studio = await openStudio();
  const stopLooking = studio.actions.watchRtmpInput(() => {});
  await settle();
  studio.service.isReceiving = true;
  await vi.advanceTimersByTimeAsync(3000);
  return { ...studio, stopLooking };
};

test('an input stays where it was added, whatever the service answers', async () => {
  const { actions, layers, channels, store, input, service, stopLooking, guests, world } = await openWithInput();
  // Looking at the input in the dialog adds neither a layer nor a channel; that takes the explicit
  // step below.
  expect([layers(), channels()]).toEqual([[], ['Mic', 'Master']]);
  actions.addObsRtmpRelayToPreview();
  stopLooking();
  expect([layers(), channels()]).toEqual([['OBS RTMP 1 shown'], ['Mic', 'Master', 'OBS Audio']]);

  // When the encoder stops, the input is no longer ready, but it keeps its layer and stays
  // activated.
  service.isReceiving = false;
  await guests.refreshRtmpInput();
  expect(world.log.at(-1)).toContain('OBS inputs checked (1 updated, 0 unavailable); Stream Keys preserved');
  expect(input()).toMatchObject({ inputReady: false, activated: true, enabled: true, stage: 'preview' });
  expect(layers()).toEqual(['OBS RTMP 1 shown']);
  // A scene without the input gets its layer hidden, so the operator can show it there without
  // adding it again.
  store.update((state) => ({ ...state, activeScene: 'two', remoteSources: [] }));
  expect(layers()).toEqual(['OBS RTMP 1 hidden']);
});

test('the last key that was requested counts, even if the answer was lost', async () => {
  const { actions, service, input, layers, store } = await openWithInput();
  actions.addObsRtmpRelayToPreview();
  // The service has another key, but the operator did not ask for one, so a check leaves the known
  // key in place.
  service.key = 'key-7';
  await actions.refreshObsRtmpStatus();
  expect(input()?.streamKey).toBe('key-1');

  service.losesAnswers = true;
  await actions.regenerateObsRtmpKey();
  expect(store.getState().noticeModal).toMatchObject({ title: 'Stream Key Refresh Failed', text: 'No answer.' });
  // The failed request returned no key, so key-8 can only come from another answer of the service.
  // The layer stays, because the renewal counts as failed.
  expect([input()?.streamKey, layers()]).toEqual(['key-8', ['OBS RTMP 1 shown']]);

  service.losesAnswers = false;
  await actions.regenerateObsRtmpKey();
  // A renewal that succeeds takes the input out of the scene. The notice about the earlier failure
  // stays open.
  expect(input()).toMatchObject({ streamKey: 'key-9', activated: false });
  expect(layers()).toEqual([]);
  expect(openNotices(store.getState()).map(({ title }) => title)).toEqual(['Stream Key Refresh Failed']);
});

test('a key or a server that an answer leaves out stays as it was', async () => {
  const { actions, service, input } = await openStudio();
  actions.watchRtmpInput(() => {});
  await settle();
  // From here on checks bring an empty key and an empty server address, and neither may overwrite
  // what is known.
  Object.assign(service, { isTerse: true, isReceiving: true });
  await actions.refreshObsRtmpStatus();
  expect(input()).toMatchObject({ streamKey: 'key-1', inputReady: true });
  await actions.regenerateObsRtmpKey();
  // The new key is taken from the answer, while the server address missing from it is kept.
  expect(input()).toMatchObject({ streamKey: 'key-2', ingestServerUrl: 'rtmp://media.test/live/' });
});

test('if the service has forgotten the input, the same layers show the new one, and a notice asks for its key', async () => {
  const { actions, service, input, layers, store } = await openWithInput();
  actions.addObsRtmpRelayToPreview();
  // The status 404 means that the input is gone. Its key is emptied, as an encoder can no longer
  // use it.
  service.refusal = { status: 404, message: 'This input has ended.' };
  await actions.refreshObsRtmpStatus();
  expect(input()).toMatchObject({ streamKey: '', inputStatus: 'offline' });
  service.refusal = undefined;
  service.key = 'key-5';
  actions.watchRtmpInput(() => {});
  await vi.advanceTimersByTimeAsync(8000);
  // `s2` shows that a second input was created. It takes the place of the first one in the same
  // layer, so the scene stays as the operator built it.
  expect(input()).toMatchObject({ streamKey: 'key-5', streamId: 's2', activated: true });
  expect(layers()).toEqual(['OBS RTMP 1 shown']);
  expect(store.getState().noticeModal?.title).toBe('The RTMP input has a new stream key');
});

test('while an encoder is awaited, a refused address is no fault, and it is tried every few seconds', async () => {
  let tries = 0;
  class RefusedWorker extends EventTarget {
    onmessage = (_: { data: FromReader }) => {};
    postMessage = () => {
      tries += 1;
      // The refusal comes after `postMessage` has returned, as a message from a real worker would.
      queueMicrotask(() => this.onmessage({ data: { kind: 'ended', reason: 'refused' } }));
    };
    terminate = () => {};
  }
  vi.stubGlobal('Worker', RefusedWorker).stubGlobal(
    'MediaStreamTrackGenerator',
    class {
      stop = () => {};
    },
  );
  const { actions, service, input } = await openStudio();
  service.preview = { previewUrl: 'https://media.test/input.flv' };
  const stopLooking = actions.watchRtmpInput(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(input()?.subscribeError).toBe('');
  // More than 15 tries in 60 seconds means less than four seconds between them on average.
  expect(tries).toBeGreaterThan(15);
  // Once the service reports an encoder, the same refusal is a fault and is shown to the operator.
  service.isReceiving = true;
  await vi.advanceTimersByTimeAsync(8000);
  expect(input()?.subscribeError).toMatch(/^The RTMP input could not be opened/);

  actions.addObsRtmpRelayToPreview();
  stopLooking();
  service.isReceiving = false;
  service.checks = 0;
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(input()?.subscribeError).toBe('');
  // With the dialog closed and no encoder, fewer than 130 checks in an hour means at least about
  // 27 seconds between them.
  expect(service.checks).toBeLessThan(130);
  vi.unstubAllGlobals();
});

test('an input that the service offers over WebRTC alone is received, too, soon after its encoder begins', async () => {
  const opened: unknown[] = [];
  class Peer {
    constructor(configuration: RTCConfiguration) {
      // Recorded before the error is thrown, so every attempt leaves one entry, although none
      // succeeds.
      opened.push(configuration.iceServers);
      throw new Error('There is no network in this test.');
    }
  }
  vi.stubGlobal('RTCPeerConnection', Peer);
  const iceServers = [{ urls: 'turn:media.test' }];
  const { actions, service } = await openStudio();
  const authorization = { scheme: 'Bearer', token: 'view' };
  service.preview = { whepPreviewUrl: 'https://media.test/whep', authorization, iceServers };
  const stopLooking = actions.watchRtmpInput(() => {});
  await settle();
  // The first attempt starts at once and uses the ICE servers from the answer.
  expect(opened).toEqual([iceServers]);

  service.isReceiving = true;
  await vi.advanceTimersByTimeAsync(3000);
  actions.addObsRtmpRelayToPreview();
  stopLooking();
  // Ten minutes pass before counting, so that the numbers below describe the lasting pace and not
  // the start.
  await vi.advanceTimersByTimeAsync(600_000);
  opened.length = 0;
  service.checks = 0;
  await vi.advanceTimersByTimeAsync(64_000);
  // In 64 seconds, 16 attempts are one every four seconds, while the service is asked only twice.
  // An encoder that begins is thus found soon without many checks.
  expect([opened.length, service.checks]).toEqual([16, 2]);
  vi.unstubAllGlobals();
});

test('a new page takes over the input of the page that died', async () => {
  const first = await openWithInput();
  first.actions.addObsRtmpRelayToPreview();
  // The second page has a service of its own and gets nothing from the first but the remembered
  // input.
  const next = await openStudio(first.service.kept);
  expect(next.input()).toMatchObject({ streamKey: 'key-1', activated: true, isWatched: false });
  expect(next.channels()).toContain('OBS Audio');
  next.actions.watchRtmpInput(() => {});
  await settle();
  // Watching did not create another input, so the encoder can go on with the key it has.
  expect(next.service.streams).toBe(0);
});

test('after the next start the encoder has its place in the scene, even if the service answers late', async () => {
  const first = await openWithInput();
  first.actions.addObsRtmpRelayToPreview();
  // The changed position marks the layer, so the end of the test can tell that it is the stored
  // one.
  const remoteSources = first.store.getState().remoteSources.map((layer) => ({ ...layer, x: 7 }));

  // Nothing is remembered this time; the stored layers alone tell that an input is needed. The
  // refusal has no status, so it does not say that an input has ended.
  const { service, store, input, channels } = await openStudio(null, { remoteSources }, { message: 'Not yet.' });
  await vi.advanceTimersByTimeAsync(90_000);
  // For 90 seconds the service refuses, and still the layers stay untouched and no notice disturbs
  // the operator.
  expect(store.getState()).toMatchObject({ remoteSources, noticeModal: null });
  service.refusal = undefined;
  await vi.advanceTimersByTimeAsync(3000);
  expect(input()).toMatchObject({ streamKey: 'key-1', activated: true });
  expect([store.getState().remoteSources, channels()]).toEqual([remoteSources, ['Mic', 'Master', 'OBS Audio']]);
});

test('the last layer ends the input at the service; until that is certain it is off the canvas, and can be tried again', async () => {
  const { actions, service, input, layers, channels, store } = await openWithInput();
  actions.addObsRtmpRelayToPreview();
  service.refusal = { message: 'Not now.' };
  // The failure reaches the caller. The layer is hidden but not removed, so the input can still be
  // found for a second try.
  await expect(actions.revokeRemoteCameraSlot(input()?.id ?? '')).rejects.toThrow('Not now.');
  expect(layers()).toEqual(['OBS RTMP 1 hidden']);
  service.refusal = undefined;
  await actions.revokeRemoteCameraSlot(input()?.id ?? '');
  // After the service has confirmed the end, the remembered input is cleared too, so a new page
  // would not take it over.
  expect([service.ended, service.kept, input(), layers()]).toEqual([['s1'], null, undefined, []]);
  expect(channels()).not.toContain('OBS Audio');

  service.key = 'key-2';
  actions.watchRtmpInput(() => {});
  await settle();
  // The operator knows that the old key is over.
  expect([input()?.streamKey, store.getState().noticeModal]).toEqual(['key-2', null]);
});

// The refusal is in place before the dialog opens, so there has never been a key to show. The
// dialog is told once, and the reason from the service becomes the text of the notice.
test('without server and key the dialog has nothing to show, and the operator reads why', async () => {
  const { actions, service, store } = await openStudio();
  service.refusal = { message: 'The media server is full.' };
  const onUnavailable = vi.fn();
  actions.watchRtmpInput(onUnavailable);
  await settle();
  expect(onUnavailable).toHaveBeenCalledOnce();
  expect(store.getState().noticeModal).toMatchObject({ text: 'The media server is full.' });
});
