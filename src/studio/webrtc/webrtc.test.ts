/*
 * Checks the WebRTC helpers of the Studio: SDP rewriting, codec choice, ICE waiting, signaling,
 * publishing and the watch over a received stream. The text helpers are compared input to output.
 * Signaling and publishing run against a faked `fetch` or peer, which records what was sent or
 * closed and in which order. The watch runs on a fake clock, so its verdicts carry exact
 * milliseconds. Globals and timers that a test replaces are put back when it ends, since later
 * tests use the same ones.
 */
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { describeAudioNegotiation, readOpusAnswerParams, readOutboundAudioCodec } from './audioNegotiation';
import { iceGatheringGoodEnough } from './iceGathering';
import { type PreviewExpectations, watchPreview } from './previewWatch';
import { publishWhip } from './publishWhip';
import { addStartBitrateHint, repairWhepAnswerMedia, tuneOpusFmtp } from './sdp';
import { preferBaselineH264Codecs } from './senders';
import { createSignaling } from './signaling';
import { SilentServer } from './silence';
import type { StatsEntry } from './stats';

/**
 * Ends the last line with CRLF too, so the exact comparisons below also cover the line endings.
 */
const sdp = (...lines: string[]) => `${lines.join('\r\n')}\r\n`;
const OPUS = 'a=rtpmap:111 OPUS/48000/2';
const TUNED = 'stereo=1;sprop-stereo=1;useinbandfec=1;usedtx=0;maxaveragebitrate=64000';

// In the first case the tuned values win over the given ones: `UseInbandFec=0` is matched despite
// its capitals and replaced where it stands, while `minptime` stays and the missing parameters
// follow. The line for payload 1110 must stay untouched, although its number begins with 111. The
// second case has no fmtp line, so one is added right after the rtpmap line. Without Opus nothing
// changes.
test.each([
  [
    sdp(OPUS, 'a=fmtp:1110 a=b', 'a=fmtp:111 minptime=10; UseInbandFec=0'),
    sdp(OPUS, 'a=fmtp:1110 a=b', `a=fmtp:111 minptime=10;useinbandfec=1;${TUNED.replace('useinbandfec=1;', '')}`),
  ],
  [sdp(OPUS, 'a=mid:1'), sdp(OPUS, `a=fmtp:111 ${TUNED}`, 'a=mid:1')],
  [sdp('a=rtpmap:0 PCMU/8000'), sdp('a=rtpmap:0 PCMU/8000')],
])('the sound is asked for as music: %j', (given, expected) => {
  expect(tuneOpusFmtp(given, 64)).toBe(expected);
  // A bitrate of 0 leaves the SDP as it was, even where Opus is present.
  expect(tuneOpusFmtp(given, 0)).toBe(given);
});

test('the log describes the negotiated sound format', () => {
  // Both codecs are Opus, so the type alone cannot decide. The `codecId` of the outbound entry
  // picks the one with two channels.
  const codec = readOutboundAudioCodec([
    { type: 'codec', id: 'other', mimeType: 'audio/opus', channels: 1 },
    { type: 'codec', id: 'used', mimeType: 'audio/opus', channels: 2, clockRate: 48_000 },
    { type: 'outbound-rtp', kind: 'audio', codecId: 'used' },
  ]);
  expect(describeAudioNegotiation(readOpusAnswerParams(tuneOpusFmtp(sdp(OPUS), 128)), codec)).toBe(
    'answer stereo, 128 kbps target, encoder audio/opus 2ch @48000',
  );
  expect(describeAudioNegotiation(readOpusAnswerParams(sdp(OPUS)), undefined)).toMatch(/^answer mono, no bitrate/);
  expect(describeAudioNegotiation(readOpusAnswerParams(''), readOutboundAudioCodec([]))).toBe('no audio negotiated');
});

test('the picture starts at its full bitrate, unless the server sets another one', () => {
  // Neither line may change: 97 has another packetization mode, and 98 already names a start
  // bitrate, which counts in spite of its capitals. Only 96 gets the hint, with 900.4 rounded to
  // 900.
  const others = ['a=fmtp:97 packetization-mode=0', 'a=fmtp:98 packetization-mode=1;X-Google-Start-Bitrate=1'];
  expect(addStartBitrateHint(sdp('a=fmtp:96 packetization-mode=1', ...others), 900.4)).toBe(
    sdp('a=fmtp:96 packetization-mode=1;x-google-start-bitrate=900', ...others),
  );
});

test('only the baseline profile of H.264 is offered, if there is one', () => {
  const codec = (mimeType: string, sdpFmtpLine = '') => ({ mimeType, sdpFmtpLine, clockRate: 90_000 });
  // The capital F in the profile checks that case is ignored. The H.264 entry in `others` has the
  // right profile but packetization mode 0, so it is dropped when `baseline` is there and kept
  // when it is not.
  const baseline = codec('video/H264', 'packetization-mode=1;profile-level-id=42001F');
  const others = [codec('video/VP8'), codec('video/H264', 'packetization-mode=0;profile-level-id=42001f')];
  expect(preferBaselineH264Codecs([...others, baseline])).toEqual([baseline, others[0]]);
  expect(preferBaselineH264Codecs(others)).toEqual(others);
});

// The limit is 10,000 ms. With no candidate the offer waits for all of it, with a relay candidate
// it goes at once, and with some other candidate it goes after 2000 ms. A reflexive candidate seen
// at 100 ms shortens that to 400 ms, which is 300 ms after it came. The rows stand on both sides
// of each boundary.
test.each([
  [{}, 9999, false],
  [{}, 10_000, true],
  [{ hasRelay: true }, 0, true],
  [{ hasAny: true }, 1999, false],
  [{ hasAny: true }, 2000, true],
  [{ hasAny: true, reflexiveAtMs: 100 }, 399, false],
  [{ hasAny: true, reflexiveAtMs: 100 }, 400, true],
])('with %j after %i ms the offer goes: %s', (seen, elapsedMs, expected) => {
  const gathered = { isComplete: false, hasAny: false, hasRelay: false, ...seen };
  expect(iceGatheringGoodEnough(gathered, elapsedMs, 10_000)).toBe(expected);
});

test('without a network, only a request that can be aborted is sent', async () => {
  const limit = new AbortController();
  // Both time limits, the one for reaching the server and the one for removing, become this one
  // signal, so the test can end them by hand.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
  const sent: string[] = [];
  vi.stubGlobal('fetch', (_url: URL | string, { method = '', signal }: RequestInit) => {
    sent.push(method);
    // This request never answers; it settles only when its signal aborts. A request without a
    // signal would hang and the test would time out.
    return new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });
  const { post, remove } = createSignaling({ scheme: 'Bearer', token: 'own' }, {});
  // Both calls run up to their HEAD request before they first wait. Their abort listeners are
  // therefore in place when `limit.abort()` follows, and the expectation already handles the
  // rejection of `post`.
  const offered = expect(post('https://media.example/whip', 'v=0')).rejects.toThrow('does not answer');
  const removed = remove('https://media.example/whip/1');
  limit.abort();
  await Promise.all([offered, removed]);
  // Neither the POST nor the DELETE went out. `post` reports the silence, while `remove` swallows
  // the same failure and resolves.
  expect(sent).toEqual(['HEAD', 'HEAD']);
});

test('a media server whose start page the browser withholds still gets the offer', async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal('fetch', async (_url: URL | string, { method }: RequestInit) => {
    // The HEAD request fails although its signal has not aborted. That counts as reached, so the
    // POST must still follow.
    if (method === 'HEAD') throw new TypeError('Failed to fetch');
    return new Response('v=0', { status: 201 });
  });
  const { post } = createSignaling({ scheme: 'Bearer', token: 'own' }, {});
  expect(await post('https://media.example/whip', 'v=0')).toMatchObject({ ok: true, body: 'v=0' });
});

// Here the HEAD failure is passed over as well, and it is the failing POST that becomes a
// `SilentServer`.
test('a media server that refuses every connection, as while it restarts, does not answer', async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch');
  });
  const { post } = createSignaling({ scheme: 'Bearer', token: 'own' }, {});
  await expect(post('https://media.example/whip', 'v=0')).rejects.toBeInstanceOf(SilentServer);
});

test.each([
  { takes: 'both', picture: 'sendonly', sound: 'sendonly' },
  { takes: 'only the sound', picture: 'inactive', sound: 'sendonly', lacks: 'picture' },
  { takes: 'only the sound, with port 0 for the picture', sound: 'sendonly', lacks: 'picture' },
  { takes: 'only the picture, with port 0 for the sound', picture: 'sendonly', lacks: 'sound' },
  { takes: 'only the sound of a guest', sound: 'sendonly', needsBoth: false },
])('a server takes $takes', async ({ picture, sound, lacks, needsBoth = true }) => {
  const tracks = ['video', 'audio'].map((kind) => ({ kind, readyState: 'live' }));
  const ended: string[] = [];
  const peer = Object.assign(new EventTarget(), {
    iceGatheringState: 'complete',
    localDescription: { sdp: 'v=0' },
    addTrack: () => {},
    getSenders: () => [],
    // The direction is paired with its track by index before the filter runs. A missing direction
    // then removes the whole transceiver, as for a section with port 0, and the other one keeps
    // its own track.
    getTransceivers: () =>
      [picture, sound]
        .map((currentDirection, index) => ({ sender: { track: tracks[index] }, currentDirection }))
        .filter(({ currentDirection }) => currentDirection),
    createOffer: async () => ({ sdp: 'v=0' }),
    setLocalDescription: async () => {},
    setRemoteDescription: async () => {},
    close: () => ended.push('here'),
  });
  const published = publishWhip(
    { whipUrl: 'https://media.example/whip', authorization: { token: 'own' } },
    { stream: { getTracks: () => tracks } as unknown as MediaStream, needsBoth },
    {
      createPeerConnection: () => peer as unknown as RTCPeerConnection,
      fetch: async (_url, { method }) => {
        if (method === 'DELETE') ended.push('there');
        return new Response('v=0', { status: 201, headers: { location: '/whip/1' } });
      },
    },
  );
  if (lacks) await expect(published).rejects.toThrow(`did not accept the ${lacks}`);
  else await published;
  // On a refusal the peer is closed first and the resource deleted after it. When the server takes
  // enough, neither happens.
  expect(ended).toEqual(lacks ? ['here', 'there'] : []);
});

// The offer has video first with mid 0, then audio with mid 1. An answer is sorted by mid, or by
// kind if it has none. A section that it lacks is added as refused: port 0, the first format of
// the offer (111), its mid and `inactive`. Where `expected` is undefined the answer must come back
// unchanged, because its sections cannot be matched to the offer.
describe('an answer is laid out like its offer', () => {
  const video = 'm=video 9 P 96 97\r\na=mid:0';
  const audio = 'm=audio 9 P 111 0\r\na=mid:1';
  test.each([
    ['in order', [audio, video], [video, audio]],
    ['by kind without names', ['m=audio 9 P 111', 'm=video 9 P 96'], ['m=video 9 P 96', 'm=audio 9 P 111']],
    ['with what it lacks', [video], [video, 'm=audio 0 P 111', 'c=IN IP4 0.0.0.0', 'a=mid:1', 'a=inactive']],
    ['unless it has more', [audio, video, video], undefined],
    ['unless a name stands for another kind', ['m=audio 9 P 111\r\na=mid:0'], undefined],
  ])('%s', (_name, answer, expected) => {
    expect(repairWhepAnswerMedia(sdp('v=0', video, audio), sdp('v=0', ...answer))).toBe(
      sdp('v=0', ...(expected ?? answer)),
    );
  });
});

describe('a received stream is watched', () => {
  afterEach(() => void vi.useRealTimers());
  const received = (kind: string, fields: StatsEntry) => [{ type: 'inbound-rtp', kind, ...fields }];
  const yes = () => true;
  const TRACK = {} as MediaStreamTrack;

  // Resolves to the first stall as reason and time, such as `frames-stalled 8000`, or to undefined
  // if 70 seconds pass without one. `read` gets the fake time and returns the statistics for that
  // moment.
  const watch = async (
    expected: PreviewExpectations,
    videoTrack: MediaStreamTrack | undefined,
    read: (atMs: number) => StatsEntry[],
  ) => {
    // The fake clock also drives `Date.now()`, which `read` and the `expectVideo` callback in the
    // table depend on. It has to be set before `watchPreview` starts its timers.
    vi.useFakeTimers({ now: 0 });
    const heard: string[] = [];
    const stop = watchPreview({
      ...expected,
      videoTrack,
      peer: { getStats: async () => new Map(read(Date.now()).entries()) as unknown as RTCStatsReport },
      onStall: (reason) => heard.push(`${reason} ${Date.now()}`),
    });
    await vi.advanceTimersByTimeAsync(70_000);
    stop();
    return heard[0];
  };

  // The verdict is the last progress plus the patience that applies. Frames that stop at 4000 ms
  // are reported at 12,000, after 8 seconds, even while bytes still arrive; with `isSentAnew` it
  // is 7000, after 3. With `hasStoodStill` an expected video gets 60 seconds, so a single frame at
  // 50,000 prevents the report. Sound that stops at 2000 is reported at 5000. After
  // `hasBeenSilent`, missing sound is reported at 10,000 if nothing else arrives, and not at all
  // while video packets do. Once sound has been heard, the 3 seconds hold again: 20,000 becomes
  // 23,000.
  test.each<[string | undefined, ...Parameters<typeof watch>]>([
    [
      'frames-stalled 12000',
      {},
      TRACK,
      (at) => received('video', { framesDecoded: Math.min(at, 4000), bytesReceived: at }),
    ],
    [undefined, {}, TRACK, (at) => received('video', { framesReceived: 100_000 - at })],
    [undefined, {}, TRACK, () => []],
    // The camera is off between the fourth second and the fifteenth.
    [
      undefined,
      { expectVideo: () => Date.now() < 4000 || Date.now() > 15_000 },
      TRACK,
      (at) => received('video', { framesDecoded: at < 17_000 ? Math.min(at, 4000) : at }),
    ],
    ['frames-stalled 8000', { expectVideo: yes }, TRACK, () => []],
    ['frames-stalled 8000', { expectPictureToStart: yes }, undefined, () => []],
    // A weak line brings a picture now and then.
    [
      undefined,
      { expectVideo: yes, hasStoodStill: true },
      TRACK,
      (at) => received('video', { framesDecoded: Math.floor(at / 50_000) }),
    ],
    ['frames-stalled 60000', { expectVideo: yes, hasStoodStill: true }, TRACK, () => []],
    ['frames-stalled 8000', { expectPictureToStart: yes, hasStoodStill: true }, undefined, () => []],
    [
      'sound-stalled 5000',
      { expectSound: yes },
      undefined,
      (at) => received('audio', { packetsReceived: Math.min(at, 2000) }),
    ],
    [undefined, { expectSound: () => false }, undefined, () => []],
    // They have no microphone.
    [undefined, { expectSound: yes, hasBeenSilent: true }, TRACK, (at) => received('video', { packetsReceived: at })],
    ['sound-stalled 10000', { expectSound: yes, hasBeenSilent: true }, undefined, () => []],
    [
      'sound-stalled 3000',
      { expectSound: yes, hasBeenSilent: true, isSentAnew: yes },
      undefined,
      (at) => received('video', { packetsReceived: at }),
    ],
    [
      'sound-stalled 23000',
      { expectSound: yes, hasBeenSilent: true },
      undefined,
      (at) => [
        ...received('video', { packetsReceived: at }),
        ...(at < 10_000 ? [] : received('audio', { packetsReceived: Math.min(at, 20_000) })),
      ],
    ],
    // Their app has changed to another connection after the host's mute.
    [
      'frames-stalled 7000',
      { expectVideo: yes, isSentAnew: yes },
      TRACK,
      (at) => received('video', { framesDecoded: Math.min(at, 4000) }),
    ],
  ])('%s (%#)', async (verdict, ...given) => {
    expect(await watch(...given)).toBe(verdict);
  });

  test('the first sound is reported once', async () => {
    const heardAt: number[] = [];
    const expected = { expectSound: yes, onHeard: () => heardAt.push(Date.now()) };
    // The count stays at 0 for the first 2000 ms and then rises to the end. `onHeard` must ignore
    // the zeros and not repeat itself with later packets.
    await watch(expected, undefined, (at) => received('audio', { packetsReceived: Math.max(0, at - 2000) }));
    expect(heardAt).toEqual([3000]);
  });

  test('a short interruption of the picture is reported', async () => {
    const flow: string[] = [];
    const onVideoFlow = (isFlowing: boolean) => flow.push(`${isFlowing} ${Date.now()}`);
    // The frames stop rising at 1000 ms, and the interruption is told at 2000, long before the 8
    // seconds after which a stall is reported.
    await watch({ onVideoFlow }, TRACK, (at) => received('video', { framesDecoded: Math.min(at, 1000) }));
    expect(flow).toEqual(['true 500', 'false 2000']);
  });
});
