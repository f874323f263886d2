/*
 * Checks how the picture settings asked for by an ingest become those to send, and how raw
 * connection statistics end up as texts, with the result of one step fed into the next.
 */
import { expect, test } from 'vitest';
import { defaultQuality } from '../scenes';
import { outputFigures } from './figures';
import { contributionSettings, linkFigures } from './sentFigures';

// The portrait row swaps the sides, 1280x720 to 720x1280, and expects 4000 although 6000 is given.
// A missing size falls back to 1280x720, a missing bitrate to 4000.
test.each([
  [{ width: 1920, height: 1080, maxBitrateKbps: 6000 }, 'landscape', '1920x1080 6000'],
  [{ width: 1280, height: 720, maxBitrateKbps: 6000 }, 'portrait', '720x1280 4000'],
  [{ maxBitrateKbps: 2500 }, 'landscape', '1280x720 2500'],
  [undefined, 'landscape', '1280x720 4000'],
] as const)('an ingest of %j gets a %s picture as %s', (video, orientation, expected) => {
  const { width, height, videoBitrate } = contributionSettings(
    { ...(video && { video }) },
    { ...defaultQuality, orientation },
  );
  expect(`${width}x${height} ${videoBitrate}`).toBe(expected);
});

test('the figures of the connection are read from its statistics', () => {
  // The nominated pair must win: its 0.0424 s become 42 ms, while the other would give 900.
  const link = linkFigures([
    { type: 'candidate-pair', state: 'succeeded', currentRoundTripTime: 0.9 },
    { type: 'candidate-pair', state: 'succeeded', nominated: true, currentRoundTripTime: 0.0424 },
    { type: 'outbound-rtp', kind: 'video', packetsSent: 990 },
    { type: 'remote-inbound-rtp', kind: 'video', packetsLost: 10 },
  ]);
  expect(link).toEqual({ rttMs: 42, packetLossPct: 1 });
  const sent = { bitrateKbps: 4000, fps: 29.97, width: 1280, height: 720 };
  expect(outputFigures({ tallyState: 'preview', isHostLive: true }, { ...sent, ...link })).toMatchObject({
    'Host tally': 'In Preview',
    Bitrate: '4,000 kbps',
    Video: '1280x720 / 30 fps',
    Network: '42 ms / 1.0% loss',
  });
  // An exact match, so a "Host is" entry would fail here: it must stay out while isHostLive is
  // undefined.
  expect(outputFigures({ tallyState: 'idle' }, null)).toEqual({
    Output: 'Studio Vero',
    'Host tally': 'Not in the picture',
    Bitrate: 'Not reported',
    Video: 'Not reported',
    Network: 'Not reported',
  });
});
