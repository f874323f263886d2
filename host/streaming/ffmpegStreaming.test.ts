/*
 * Tests the streaming through the bridge, as a page would use it, with a real start lock and
 * shutdown but a fake session manager. The fake hands out the sessions s1, s2 and so on, and notes
 * which of them were ended. So the tests can tell a stream that has failed from a broadcast that
 * was given up at the service. The states pushed to the page show how far each stream came.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { createFfmpegStreaming, type FfmpegStreaming } from './ffmpegStreaming';
import type { SessionManager } from './sessionManager';
import { createStartLock } from './startLock';
import { createStreamShutdown } from './streamShutdown';

const HALL = { id: 'hall', type: 'rtmp', platform: 'rtmp', rtmpUrl: 'rtmp://a.example/x', streamKey: 'hall-key-7f3a9' };
const QUALITY = { resolution: '320x180', fps: 30 };
/** No server is running at this address. */
const NOWHERE = 'rtmp://127.0.0.1:9/live/token';

let streaming: FfmpegStreaming | undefined;
afterEach(async () => {
  // Real timers come back first, so that the stop does not depend on a fake clock if a test failed
  // before it restored them.
  vi.useRealTimers();
  await streaming?.stop();
});

const setUp = () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  // Pages are compared by identity, so another empty object counts as a foreign page.
  const ownPage = {} as Page;
  const log = { info: () => true, warn: () => true, error: () => true };
  const lock = createStartLock({ start: () => {}, stop: () => {} });
  const ended: string[] = [];
  const pushed: { channel: string; payload: unknown }[] = [];
  let opened = 0;
  const createSession = vi.fn(async () => {
    opened += 1;
    return { streamId: `s${opened}`, shortUserToken: 'short', outputUrl: NOWHERE, raw: {} };
  });
  const endOwnedStream = async ({ streamId = '' }) => {
    ended.push(streamId);
  };
  const sessionManager = { createSession, endOwnedStream } as unknown as SessionManager;
  const onPageSilent = vi.fn();
  streaming = createFfmpegStreaming({
    bridge,
    sessionManager,
    lock,
    log,
    onPageSilent,
    profileFolder: '',
    env: {},
    tellPage: () => {},
    shutdown: createStreamShutdown({ sessionManager, lock, currentToken: () => 'own', log }),
    mainWindow: {
      isPage: (sender) => sender === ownPage,
      push: (channel, payload) => pushed.push({ channel, payload }),
    },
    encoders: { choose: () => ({ encoder: 'libx264' }), status: () => ({ ready: true, verifiedEncoders: [] }) },
    // The FFmpeg stream is not mocked, so these paths must exist on the computer that runs the
    // tests.
    findMediaTools: () => ({ ffmpegPath: '/usr/bin/ffmpeg', ffprobePath: '/usr/bin/ffprobe' }),
    tokenFromPayload: () => 'own',
  });
  const ask = async (name: string, request?: object, page = ownPage) => bridge.call(`stream:${name}`, request, page);
  const start = (more: object = {}) => ask('start', { quality: QUALITY, ...more });
  // Payloads without a phase, such as metrics, add nothing, because flatMap drops the empty array.
  const phases = () => pushed.flatMap(({ payload }) => (payload as { phase?: string }).phase ?? []);
  return { ask, start, lock, ended, createSession, onPageSilent, phases, stop: streaming.stop };
};

test('only the main window can stream, one stream at a time', async () => {
  const { ask, start, lock, stop } = setUp();
  expect(await ask('start', {}, {} as Page)).toMatchObject({ ok: false, unauthorized: true });
  expect(await ask('audio-chunk', { bytes: new Uint8Array(4) })).toMatchObject({ ok: false });
  // Without destinations no session is created, therefore `mediaSession` is null.
  expect(await start()).toMatchObject({ ok: true, mediaSession: null });
  expect(await start()).toMatchObject({ ok: false, code: 'STREAM_ALREADY_ACTIVE' });
  await stop();
  expect(await start({ ingestUrl: NOWHERE })).toMatchObject({ ok: false });
  // The failed start must have released the lock, or this would be refused.
  expect(lock.acquireStart()).toMatchObject({ ok: true });
});

test('a stream without a picture can be replaced by a black one, once', async () => {
  const { ask, start, ended, phases } = setUp();
  expect(await start({ destinations: [HALL], inputMode: 'preview-mjpeg' })).toMatchObject({ ok: true, streamId: 's1' });
  // It uses the address from the service, where no server is running in this test.
  expect(await ask('approve-placeholder')).toMatchObject({ ok: false, message: expect.stringContaining('refused') });
  // The first stream waits for a picture that never comes. The approval stops it and starts the
  // black one, which fails at the closed port.
  expect(phases()).toEqual(['starting', 'waiting-for-preview', 'stopped', 'starting', 'failed']);
  expect(await ask('approve-placeholder')).toMatchObject({ ok: false, code: 'NO_PLACEHOLDER_PENDING' });
  // The failure alone does not end the broadcast s1 at the service.
  expect(ended).toEqual([]);
});

test('a failed start keeps its broadcast and its placeholder until the next start or a stop', async () => {
  const { ask, start, ended, stop } = setUp();
  expect(await start({ destinations: [HALL] })).toMatchObject({ ok: false });
  expect(ended).toEqual([]);
  // The missing code shows that a placeholder was still there and was tried, although that attempt
  // fails, too.
  expect(await ask('approve-placeholder')).not.toHaveProperty('code');
  expect(await start({ destinations: [HALL] })).toMatchObject({ ok: false });
  // The second start gets s2, and lets go of s1 before it does so.
  expect(ended).toEqual(['s1']);
  await stop();
  expect(ended).toEqual(['s1', 's2']);
  expect(await ask('approve-placeholder')).toMatchObject({ code: 'NO_PLACEHOLDER_PENDING' });
});

test('a stop during the request to the service leaves nothing on air', async () => {
  const { start, createSession, ended, stop, phases } = setUp();
  let answer = (_session: Awaited<ReturnType<typeof createSession>>) => {};
  // Keeps the request to the service open until the test calls `answer`, so that the stop falls in
  // between.
  createSession.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const starting = start({ destinations: [HALL] });
  await stop();
  answer({ streamId: 'late', shortUserToken: 'short', outputUrl: NOWHERE, raw: {} });
  expect(await starting).toMatchObject({ ok: false, message: 'The stream was stopped.' });
  // The late session is ended as soon as it arrives, and the empty phases show that FFmpeg never
  // started for it.
  expect([ended, phases()]).toEqual([['late'], []]);
});

test('a stream ends when its page is silent for more than five seconds', async () => {
  // Only these are faked. Promises and the input and output of the FFmpeg process go on in real
  // time.
  vi.useFakeTimers({ toFake: ['setInterval', 'setTimeout', 'performance'] });
  const { start, onPageSilent, ask } = setUp();
  // A minute of silence before the start must not count against the stream.
  vi.advanceTimersByTime(60_000);
  const starting = start();
  await vi.waitFor(async () => expect(await ask('status')).toMatchObject({ running: true }));
  vi.advanceTimersByTime(5000);
  expect(onPageSilent).not.toHaveBeenCalled();
  // Nine seconds without a heartbeat are enough, and the silence is reported once, not at each
  // further check.
  vi.advanceTimersByTime(4000);
  expect(onPageSilent).toHaveBeenCalledOnce();
  // Nothing advances the fake clock from here on, so timers that are set later must be real.
  vi.useRealTimers();
  await starting;
});
