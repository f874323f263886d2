/*
 * Tests the steps between a stored quality and a measured stream: normalizing, fitting to the
 * ingest, reading statistics, reacting to a slow line, counting drops, and answers through the
 * host. The encoder probe is tested as well. Browser and host objects are replaced by small
 * hand-made ones, so no connection is opened. Each test builds its own data, and only the fake
 * clock has to be put back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { defaultQuality, type OutputQuality } from '../../scenes';
import type { StatsEntry } from '../../webrtc';
import { normalizeStreamQuality } from '../qualityPresets';
import { probeWebCodecsH264 } from '../start/encoderProbe';
import { hostSignaling } from './hostSignaling';
import { applyIngestCapabilities } from './ingestSettings';
import { summarizeOutboundStats } from './outboundStats';
import { type PublisherSample, startPublisherMeter } from './publisherMeter';
import { preferenceOnLine } from './slowLine';

// Runs after a failed test too, so the meter test cannot leave its fake clock to the others.
afterEach(() => void vi.useRealTimers());

// Stored values may be odd: 50 fps falls to 30, a bitrate given as text is read as a number, and
// audio is kept between 64 and 320 in these rows.
test.each([
  [{ resolution: '3840x2160', fps: 50, videoBitrate: 12_000, audioBitrate: 400 }, '1920x1080 30 8000 320'],
  [{ resolution: '854x480', fps: 60, videoBitrate: '3000', audioBitrate: 32 }, '1280x720 60 4000 64'],
  [{ resolution: '1920x1080' }, '1920x1080 30 8000 128'],
  [{ resolution: '1920x1080', videoBitrate: '' }, '1920x1080 30 4500 128'],
])('a stored quality of %j goes out as %s', (stored, expected) => {
  const { resolution, fps, videoBitrate, audioBitrate } = normalizeStreamQuality(stored);
  expect([resolution, fps, videoBitrate, audioBitrate].join(' ')).toBe(expected);
});

// The first ingest lowers all four values. The second has the same size as the portrait picture,
// so nothing is limited. The third names a width without a height and a frame rate of 0, which
// limit nothing, and its 3 channels become 2.
test.each<[Partial<OutputQuality>, Parameters<typeof applyIngestCapabilities>[1], object]>([
  [
    { fps: 60 },
    { video: { width: 1280, height: 720, frameRate: 30, maxBitrateKbps: 3000 }, audio: { bitrateKbps: 96 } },
    {
      width: 1280,
      limitations: [
        'resolution capped to 1280x720 by ingest',
        'frame rate capped to 30 fps by ingest',
        'video bitrate capped to 3000 kbps by ingest',
        'audio bitrate capped to 96 kbps by ingest',
      ],
    },
  ],
  [
    { orientation: 'portrait' },
    { video: { width: 1080, height: 1920 } },
    { width: 1080, height: 1920, limitations: [] },
  ],
  [{ fps: 60 }, { video: { width: 640, frameRate: 0 }, audio: { channels: 3 } }, { width: 1920, fps: 60, channels: 2 }],
])('%j against an ingest of %j', (quality, ingest, expected) => {
  expect(applyIngestCapabilities({ ...defaultQuality, ...quality }, ingest)).toMatchObject(expected);
});

// The last entry has neither a codec nor a telling counter, so its 4000 bytes stay out: 10 + 200 =
// 210.
test('the kind of an unnamed stream is found by its codec or its counters', () => {
  const entries = [
    { id: 'opus', type: 'codec', mimeType: 'Audio/opus' },
    { type: 'outbound-rtp', codecId: 'opus', bytesSent: 10 },
    { type: 'outbound-rtp', framesEncoded: 3, bytesSent: 200 },
    { type: 'outbound-rtp', bytesSent: 4000 },
  ];
  expect(summarizeOutboundStats(entries)).toMatchObject({ audioBytesSent: 10, videoBytesSent: 200, bytesSent: 210 });
});

// The shares are parts of a 4000 kbps target, read in order. Resolution is still kept at 0.5 and
// given up at 0.4, but comes back only at 0.8, not at 0.79. This gap keeps the picture from
// switching to and fro on a line near one limit.
test.each([
  { name: 'a free line', shares: [1, 0.8], kept: 'maintain-resolution' },
  { name: 'a line that is a little slow from the start', shares: [1, 0.6, 0.5], kept: 'maintain-resolution' },
  { name: 'a dip', shares: [1, 0.4], kept: 'maintain-framerate' },
  { name: 'a line that carries nothing', shares: [0], kept: 'maintain-framerate' },
  { name: 'a line on its way back', shares: [0.1, 0.6, 0.79], kept: 'maintain-framerate' },
  { name: 'a line that is back', shares: [0.1, 0.6, 0.8], kept: 'maintain-resolution' },
  { name: 'a browser that does not say', shares: [0.1, undefined], kept: 'maintain-framerate' },
])('on $name, the picture keeps: $kept', ({ shares, kept }) => {
  const readings = shares.map((share) => (share === undefined ? {} : { targetBitrate: share * 4_000_000 }));
  const follow = (before: RTCDegradationPreference, sent: StatsEntry) => preferenceOnLine(before, sent, 4000);
  expect(readings.reduce(follow, 'maintain-resolution')).toBe(kept);
});

// Every step lasts two seconds, in which 60 frames are due at 30 fps. The second step encodes 40,
// so 20 are missing, and 19 count as dropped because one may still be in the encoder.
test('only frames for a connected server count as sent; the rest count as dropped', async () => {
  vi.useFakeTimers();
  const peer = { connectionState: 'connected' };
  const counts = { frames: 12, framesEncoded: 0, targetBitrate: 4_500_000 };
  const entries = (): StatsEntry[] => [
    { type: 'media-source', frames: counts.frames },
    {
      type: 'outbound-rtp',
      kind: 'video',
      framesEncoded: counts.framesEncoded,
      targetBitrate: counts.targetBitrate,
      bytesSent: counts.framesEncoded * 20_000,
    },
  ];
  let sample: PublisherSample | undefined;
  const stop = startPublisherMeter({
    publication: {
      peer: peer as RTCPeerConnection,
      // A stats report is read like a map, so the entries are keyed by their index. They are built
      // anew at each call and show the current counts.
      getStats: async () => new Map(entries().entries()) as unknown as RTCStatsReport,
    },
    settings: applyIngestCapabilities(defaultQuality, {}),
    onPictureSent: () => {},
    onSample: (taken) => {
      sample = taken;
    },
    addLog: () => {},
  });
  const after = async (encoded: number) => {
    counts.frames += 60;
    counts.framesEncoded += encoded;
    // The meter reads once a second and gives a sample at every second read, so this yields
    // exactly one.
    await vi.advanceTimersByTimeAsync(2000);
    return sample;
  };
  expect(await after(60)).toMatchObject({ isFlowing: true, metrics: { fps: 30, bitrateKbps: 4800, drop: 0 } });
  expect(await after(40)).toMatchObject({ framesOut: 100, metrics: { drop: 19, isLineTooSlow: false } });
  peer.connectionState = 'disconnected';
  // The 60 frames encoded while disconnected do not leave: framesOut stays at 100, and the drop
  // grows by 60 to 79.
  expect(await after(60)).toMatchObject({ framesOut: 100, isFlowing: false, metrics: { bitrateKbps: 0, drop: 79 } });
  peer.connectionState = 'connected';
  counts.targetBitrate = 600_000;
  expect(await after(20)).toMatchObject({ metrics: { isLineTooSlow: true } });
  // The line is free again. What was lost on it stays its fault.
  counts.targetBitrate = 4_500_000;
  // All 60 due frames leave, so the drop does not grow and the earlier verdict on the line stands.
  expect(await after(60)).toMatchObject({ metrics: { isLineTooSlow: true } });
  stop();
});

// A status of 0 is replaced according to ok. The 204 case also carries a body, which has to be
// left out for the Response to be built at all.
test.each([
  [{ ok: false, status: 0 }, 502],
  [{ ok: true, status: 0 }, 200],
  [{ ok: true, status: 204 }, 204],
])("the host's answer %j reaches the publisher as %i", async (answer, status) => {
  const send = async () => ({ ...answer, body: 'x', location: '', contentType: '' });
  const { fetch } = hostSignaling({ postPublisherOffer: send, deletePublisherResource: send }, { token: 't' });
  expect((await fetch?.('/webrtc/whip', { method: 'DELETE', headers: {} }))?.status).toBe(status);
});

// Every candidate but "no-preference" rejects here, and the probe must still reach the one that
// works. Called without a support check, it must answer with a reason and not reject.
test('the encoder probe skips a candidate that fails', async () => {
  const format = { width: 1280, height: 720, bitrate: 4_000_000, framerate: 30 };
  const isConfigSupported = async ({ hardwareAcceleration }: VideoEncoderConfig) =>
    hardwareAcceleration === 'no-preference' ? { supported: true } : Promise.reject(new Error('No hardware.'));
  expect(await probeWebCodecsH264(format, { isConfigSupported })).toMatchObject({ config: { codec: 'avc1.42E01F' } });
  expect(await probeWebCodecsH264(format)).toMatchObject({ reason: expect.stringContaining('unavailable') });
});
