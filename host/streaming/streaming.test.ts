import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import { createSignal, type Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { type Reply, startUserServer, type UserServer } from '../testing/userServer.fixture';
import { createFfmpegStreaming } from './ffmpegStreaming';
import { createStreaming } from './streaming';

const KEY = 'hall-key-7f3a9';
const HALL = {
  id: 'hall',
  name: 'Hall',
  type: 'rtmp',
  platform: 'rtmp',
  rtmpUrl: 'rtmp://a.example/x',
  streamKey: KEY,
};
const START = { destinations: [HALL] };
const INGEST = { whipUrl: '/webrtc/whip/1', authorization: { token: 'publish' } };
const OPEN = 'POST webrtc/owner-ingest';
const END = 'POST rtmp/end-stream';

let server: UserServer;
beforeEach(async () => {
  let opened = 0;
  server = await startUserServer({
    [OPEN]: () => ({ body: { streamId: `s${++opened}`, ingest: INGEST } }),
    [END]: () => ({ body: { ended: true } }),
  });
});
afterEach(() => server.stop());

const setUp = () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const host = { log: '', isAwake: false, token: 'own', signedInId: 'ines' };
  const ownPage = {} as Page;
  const pageGone = createSignal<[reason: string]>();
  const write = (_category: string, line: string) => {
    host.log += `${line}\n`;
    return true;
  };
  const keepAwake = (isAwake: boolean) => () => Object.assign(host, { isAwake });
  const log = { info: write, warn: write, error: write };
  const mainWindow = {
    isPage: (sender: Page) => sender === ownPage,
    onPageGone: pageGone.listen,
    onPageNavigated: () => () => {},
    push: () => {},
  };
  const streaming = createStreaming({
    bridge,
    clients: server.clients(),
    urls: { SERVER_COMPAT_APP_VERSION: '3.0.0' },
    account: {
      tokenFromPayload: (payload) => (payload as { token?: string }).token ?? host.token,
      signedInId: () => host.signedInId,
    },
    mainWindow,
    openFfmpeg: (parts) =>
      createFfmpegStreaming({
        bridge,
        mainWindow,
        log,
        profileFolder: '',
        env: {},
        tellPage: () => {},
        findMediaTools: () => ({ ffmpegPath: '/usr/bin/ffmpeg', ffprobePath: '/usr/bin/ffprobe' }),
        encoders: { choose: () => ({ encoder: 'libx264' }), status: () => ({ ready: true, verifiedEncoders: [] }) },
        ...parts,
      }),
    powerSave: { start: keepAwake(true), stop: keepAwake(false) },
    log,
  });
  const ask = async (channel: string, request?: object, page = ownPage) =>
    bridge.call(channel.includes(':') ? channel : `stream:${channel}`, request, page);
  const remember = (memory: object | null) => bridge.message('stream:remember-vero', memory, ownPage);
  const rememberInput = (input: object | null) => bridge.message('media:remember-rtmp-input', input, ownPage);
  return {
    ...streaming,
    shutdownForQuit: streaming.cleanup,
    handleRendererGone: pageGone.emit,
    host,
    ask,
    remember,
    rememberInput,
    start: (request: object = START) => ask('create-webrtc-owner-ingest', request),
  };
};

/** The next call of this kind is answered only when the test allows it. */
const holdBack = async (call: string, send: () => Promise<unknown>) => {
  const usual = server.answers[call];
  let answer = (_reply: Reply) => {};
  let result: Promise<unknown> = Promise.resolve();
  await new Promise<void>((arrived) => {
    server.answers[call] = () =>
      new Promise((resolve) => {
        answer = resolve;
        if (usual) server.answers[call] = usual;
        arrived();
      });
    result = send();
  });
  return (reply: Reply) => {
    answer(reply);
    return result;
  };
};

test('the request contains the enabled destinations, a shortened title and the orientation', async () => {
  const { start, host } = setUp();
  const quality = { resolution: '1080x1920', fps: 30, videoBitrate: 5000, audioBitrate: 128 };
  const session = await start({
    destinations: [HALL, { ...HALL, id: 'off', enabled: false }],
    title: 'x'.repeat(150),
    studioSystem: 'Varbinar',
    screenShare: true,
    isRecovery: true,
    quality: { ...quality, encoder: 'libx264' },
  });
  expect(session).toMatchObject({ ok: true, streamId: 's1', ingest: INGEST, transport: 'webrtc' });
  const [asked] = server.asked(OPEN);
  expect(asked?.headers.authorization).toBe('Bearer own');
  expect(asked?.body).toMatchObject({
    selectedDestinations: [{ destinationId: 'hall', streamKey: KEY }],
    title: 'x'.repeat(100),
    isLandscape: false,
    studioSystem: 'varnelo',
    isRecovery: true,
    sourceType: 'screen',
    broadcastSource: 'studio_desktop',
  });
  expect(asked?.body.quality).toEqual({ ...quality, audioEnabled: true });
  expect(host.log).toContain('Hall');
  expect(host.log).not.toContain(KEY);
});

test.each<[string, Reply, object]>([
  [
    'with its code and title',
    { status: 409, body: { code: 'ELSEWHERE', title: 'Live', message: 'End it.' } },
    { code: 'ELSEWHERE', status: 409, title: 'Live', message: 'End it.' },
  ],
  [
    'without the key that it repeats',
    { status: 403, body: { message: `${KEY} is wrong`, sent: [{ key: KEY }] } },
    { status: 403, message: '*** is wrong' },
  ],
  [
    'when the ingest lets nobody in',
    { body: { streamId: 's', ingest: { whipUrl: '/webrtc/whip/1' } } },
    { message: "Your WebRTC live stream couldn't be started. Please try again" },
  ],
  ['when no answer comes', 'swallowed', { status: 0, message: expect.stringContaining('cannot be reached') }],
  [
    'when only a proxy answers',
    { status: 502, body: 'Bad gateway' },
    { status: 0, message: 'Bad gateway', isPlainText: true },
  ],
  [
    'in words for people',
    { status: 401, body: { message: 'jwt expired' } },
    { status: 401, message: 'Your session expired. Please sign in again.' },
  ],
])('a refused start is reported %s, and the next one is allowed', async (_name, reply, refusal) => {
  const { start, host } = setUp();
  const answer = await holdBack(OPEN, start);
  expect(await answer(reply)).toEqual({ ok: false, ...refusal });
  expect(host.log).not.toContain(KEY);
  expect(await start()).toMatchObject({ ok: true });
});

test.each([
  ['create-webrtc-owner-ingest', { destinations: [{ ...HALL, enabled: false }] }, 'Please select at least one'],
  ['create-webrtc-owner-ingest', { destinations: [null] }, 'No valid selected destinations were found.'],
  ['get-active-live', {}, 'User token is missing. Please sign in again.'],
  ['update-destinations', { token: 't' }, 'Vero stream id is missing.'],
  ['end-owned', { token: 't', streamId: ' ' }, 'streamId is required.'],
])('%s with %j is refused without a request', async (channel, request, message) => {
  expect(await setUp().ask(channel, request)).toMatchObject({ ok: false, message: expect.stringContaining(message) });
});

test.each<[Reply, object]>([
  [{ body: { data: { state: 'Running', _id: 7 } } }, { ok: true, isVero: true, streamId: '7' }],
  [{ body: { vero: true, streamId: 's', selectedDestinations: [{}] } }, { isVero: true, destinations: [{}] }],
  [{ body: { status: 'VERO' } }, { ok: true, isVero: false }],
  [{ status: 404 }, { ok: true, isVero: false, streamId: '' }],
  [{ status: 500 }, { ok: false, isVero: false }],
  [
    { status: 402, body: 'Not paid' },
    { ok: false, status: 0, message: 'Not paid', isPlainText: true },
  ],
])('the active broadcast of %j', async (reply, expected) => {
  server.answers['GET rtmp/active-live?userId=&clientType=desktop&platform=desktop'] = () => reply;
  expect(await setUp().ask('get-active-live', { token: 't' })).toMatchObject(expected);
});

test('a service that refuses fields which it does not know gets the request once more without them', async () => {
  const { start, ask } = setUp();
  const strict =
    (isKnown: (sent: string) => boolean, body: object) =>
    (asked: { body: object }): Reply =>
      isKnown(JSON.stringify(asked.body)) ? { body } : { status: 422, body: { message: 'Unknown field.' } };
  server.answers[OPEN] = strict((sent) => !/isRecovery|"destinationId":"hall"/.test(sent), {
    streamId: 's1',
    ingest: INGEST,
  });
  server.answers[END] = strict((sent) => !sent.includes('hasFailed'), { ended: true });
  const channel = { id: 'c1', externalId: 'UC1', platform: 'youtube', type: 'platform' };
  const end = () => ask('end-owned', { token: 't', streamId: 's1', hasFailed: true });
  for (let round = 0; round < 2; round += 1) {
    expect(await start({ destinations: [HALL, channel], isRecovery: true })).toMatchObject({ ok: true });
    expect(await end()).toMatchObject({ ok: true });
  }
  expect([server.asked(OPEN).length, server.asked(END).length]).toEqual([3, 3]);
  expect(server.asked(OPEN).at(-1)?.body).toMatchObject({
    selectedDestinations: [{ streamKey: KEY }, { destinationId: 'UC1' }],
  });
});

test('only one broadcast runs at a time, until the service has ended it', async () => {
  const { start, ask, host } = setUp();
  const first = start();
  expect(await start()).toMatchObject({ ok: false, code: 'STREAM_START_IN_PROGRESS' });
  await first;
  const end = () => ask('end-owned', { token: 't', streamId: 's1', hasFailed: true });
  expect(await (await holdBack(END, end))({ status: 500 })).toMatchObject({ ok: false });
  expect(await start()).toMatchObject({ ok: false, code: 'STREAM_ALREADY_ACTIVE' });
  expect(host.isAwake).toBe(true);
  expect(await end()).toMatchObject({ ok: true, streamId: 's1', ended: true, alreadyEnded: false });
  expect(server.asked(END).at(-1)?.body).toMatchObject({ streamId: 's1', hasFailed: true });
  expect(host.isAwake).toBe(false);
  expect(await start()).toMatchObject({ ok: true });
});

test.each([
  { what: 'the service no longer knows it', reply: { status: 404, body: { message: 'No such stream.' } }, ok: true },
  { what: 'a gateway finds nothing', reply: { status: 404, body: 'Not found' }, ok: false },
])('a broadcast counts as ended if $what: $ok', async ({ reply, ok }) => {
  const { start, ask } = setUp();
  await start();
  server.answers[END] = () => reply;
  expect(await ask('end-owned', { token: 't', streamId: 's1' })).toMatchObject({ ok });
  expect(await start()).toMatchObject({ ok });
});

test('a refused end is reported and logged without stream keys, also at quit', async () => {
  const { start, ask, host, shutdownForQuit } = setUp();
  await start();
  server.answers[END] = () => ({ status: 500, body: { message: `${KEY} did not stop` } });
  expect(await ask('end-owned', { token: 't', streamId: 's1' })).toMatchObject({ message: '*** did not stop' });
  await shutdownForQuit();
  expect(host.log).toContain('could not be ended: *** did not stop');
  expect(host.log).not.toContain(KEY);
});

test('the key of a server that was added or corrected on air is masked, too', async () => {
  const { start, ask, host } = setUp();
  await start();
  const corrected = 'hall-key-corrected';
  const destinations = [{ ...HALL, streamKey: corrected }];
  server.answers['POST rtmp/sync-destinations'] = () => ({ body: {} });
  await ask('update-destinations', { token: 't', streamId: 's1', destinations });
  server.answers[END] = () => ({ status: 500, body: { message: `${corrected} replaced ${KEY}` } });
  expect(await ask('end-owned', { token: 't', streamId: 's1' })).toMatchObject({ message: '*** replaced ***' });
  expect(host.log).not.toContain(corrected);
});

test('late answers about older broadcasts do not affect the current one', async () => {
  const { start, ask, host, handleRendererGone } = setUp();
  await start();
  const answerEnd = await holdBack(END, () => ask('end-owned', { token: 't', streamId: 's1' }));
  await ask('stop');
  const answerStart = await holdBack(OPEN, start);
  handleRendererGone('crashed');
  await start();
  await answerEnd({ body: {} });
  await answerStart({ status: 500 });
  expect(host.isAwake).toBe(true);
  expect(await start()).toMatchObject({ code: 'STREAM_ALREADY_ACTIVE' });
});

test('a quit ends open and starting broadcasts once, and allows no new ones', async () => {
  const { start, ask, host, shutdownForQuit } = setUp();
  await start();
  await ask('end-owned', { token: 't', streamId: 's1' });
  await start();
  await ask('stop');
  const answerStart = await holdBack(OPEN, start);
  host.token = 'renewed';
  const quits = [shutdownForQuit(), shutdownForQuit()];
  await answerStart({ body: { streamId: 'late', ingest: INGEST } });
  await Promise.all(quits);
  expect(server.asked(END).map(({ body, headers }) => [body.streamId, headers.authorization, body.hasFailed])).toEqual([
    ['s1', 'Bearer t', undefined],
    ['s2', 'Bearer renewed', true],
    ['late', 'Bearer renewed', true],
  ]);
  await ask('stop');
  expect(await start()).toMatchObject({ ok: false });
});

test('only the next page with the same account can take over a broadcast', async () => {
  const { ask, remember, host, handleRendererGone, isOnAir } = setUp();
  const interrupted = (page?: Page) => ask('interrupted-vero', undefined, page);
  remember({ userId: 'ines', show: { key: KEY } });
  handleRendererGone('crashed');
  handleRendererGone('crashed');
  expect(await interrupted({} as Page)).toBeNull();
  host.signedInId = 'omar';
  expect([isOnAir(), await interrupted()]).toEqual([false, null]);
  host.signedInId = 'ines';
  expect(isOnAir()).toBe(true);
  expect(await interrupted()).toMatchObject({ show: { key: KEY }, recentDeaths: 2 });
  expect(host.log).not.toContain(KEY);
  remember(null);
  expect([isOnAir(), await interrupted()]).toEqual([false, null]);
});

const CREATE_INPUT = 'POST rtmp/create-rtmp-server';
const RENEW_KEY = 'POST rtmp/regenerate-stream-key';
const INPUT_STATUS = 'POST rtmp/third-party-status';
const SUSPEND = 'POST rtmp/suspend-third-party';
const createInput = { name: 'OBS RTMP 1', streamTitle: 'Harbour', isLandscape: false };

test('an encoder input is created without destinations, and read from every version of the service', async () => {
  const { ask } = setUp();
  const preview = { flvUrl: 'http://a.example/flv/7', authorization: { token: 'view' } };
  server.answers[CREATE_INPUT] = () => ({
    body: { data: { _id: 7, rtmp: { serverUrl: 'rtmp://a.example/live', key: KEY }, preview, state: 'Connected' } },
  });
  server.answers[INPUT_STATUS] = () => ({ body: { ingestUrl: `rtmp://a.example/live/${KEY}`, streamKey: KEY } });
  expect(await ask('media:create-obs-rtmp-relay', createInput)).toEqual({
    ok: true,
    relay: expect.objectContaining({
      id: 'third-party-rtmp-7',
      streamId: '7',
      name: 'OBS RTMP 1',
      sourceType: 'external-rtmp',
      ingestServerUrl: 'rtmp://a.example/live/',
      streamKey: KEY,
      previewUrl: 'http://a.example/flv/7',
      authorization: { scheme: 'Bearer', token: 'view' },
      inputReady: true,
      status: 'receiving',
    }),
  });
  expect(server.asked(CREATE_INPUT)[0]?.body).toMatchObject({
    selectedDestinations: [],
    title: 'Harbour',
    isLandscape: false,
    ingestOnly: true,
  });
  expect(await ask('media:third-party-rtmp-status', { streamId: '7' })).toMatchObject({
    relay: { streamId: '7', ingestServerUrl: 'rtmp://a.example/live/', inputReady: false, status: 'waiting' },
  });
  expect(await ask('media:third-party-rtmp-status', {})).toMatchObject({ ok: false, message: 'streamId is required.' });
});

test('an encoder input outlives its page, and ends with the Studio or at sign-out', async () => {
  const { ask, rememberInput, host, handleRendererGone, shutdownForSignOut, shutdownForQuit } = setUp();
  let created = 0;
  server.answers[CREATE_INPUT] = () => ({ body: { streamId: `i${++created}`, streamKey: KEY } });
  server.answers[SUSPEND] = () => ({ status: 500, body: { message: `${KEY} still sends` } });
  const kept = () => ask('media:kept-rtmp-input');
  const suspended = () => server.asked(SUSPEND).map(({ body, headers }) => `${body.streamId} ${headers.authorization}`);

  await ask('media:create-obs-rtmp-relay', createInput);
  rememberInput({ userId: 'ines', streamId: 'i1', relay: { activated: true } });
  handleRendererGone('crashed');
  expect(await kept()).toMatchObject({ relay: { activated: true } });
  host.signedInId = 'omar';
  expect(await kept()).toBeNull();
  host.signedInId = 'ines';

  await shutdownForSignOut('last');
  expect(await kept()).toBeNull();
  await ask('media:create-obs-rtmp-relay', createInput);
  host.token = 'renewed';
  await shutdownForQuit();
  expect(suspended()).toEqual(['i1 Bearer last', 'i2 Bearer renewed']);
  expect(host.log).not.toContain(KEY);
  expect(await ask('media:create-obs-rtmp-relay', createInput)).toMatchObject({ ok: false });
});

test('a stream key from a status answer is masked, too', async () => {
  const { ask } = setUp();
  server.answers[CREATE_INPUT] = () => ({ body: { streamId: 'i1', streamKey: 'first-key-1' } });
  server.answers[INPUT_STATUS] = () => ({ body: { streamId: 'i1', streamKey: KEY } });
  server.answers[RENEW_KEY] = () => ({ status: 500, body: { message: `${KEY} is in use` } });
  await ask('media:create-obs-rtmp-relay', createInput);
  await ask('media:third-party-rtmp-status', { streamId: 'i1' });
  server.answers[INPUT_STATUS] = () => ({ body: { streamId: 'i1' } });
  await ask('media:third-party-rtmp-status', { streamId: 'i1' });
  expect(await ask('media:regenerate-obs-rtmp-key', { streamId: 'i1' })).toEqual({
    ok: false,
    status: 500,
    message: '*** is in use',
  });
});

test('an encoder input is sent to the enabled destinations, and a refusal does not reveal their keys', async () => {
  const { ask } = setUp();
  const activate = 'POST rtmp/activate-third-party';
  server.answers[activate] = () => ({ status: 500, body: { message: `${KEY} is in use` } });
  const destinations = [HALL, { ...HALL, id: 'off', enabled: false }];
  expect(await ask('media:activate-obs-rtmp-relay', { streamId: 'i1', destinations })).toMatchObject({
    ok: false,
    message: '*** is in use',
  });
  expect(server.asked(activate)[0]?.body.selectedDestinations).toMatchObject([{ destinationId: 'hall' }]);
});

test('a broadcast replaces a stream by FFmpeg', async () => {
  const { ask, start, host } = setUp();
  expect(await ask('start', { quality: { resolution: '320x180' } })).toMatchObject({ ok: true });
  expect(await start()).toMatchObject({ ok: true, streamId: 's1' });
  expect([await ask('status'), host.isAwake]).toMatchObject([{ running: false }, true]);
  expect(await ask('start')).toMatchObject({ code: 'STREAM_ALREADY_ACTIVE' });
});
