/*
 * Checks how an offer is narrowed to one H.264 and one Opus format, and how the bitrate is added
 * to the description. One sample offer serves the tests, which change its text to make offers that
 * lack something or are costly to read. Time is checked as well as results, since parsing blocks
 * the service's other work.
 */
import { expect, test } from 'vitest';
import { narrowOffer, withBitrates } from './descriptions';

const H264 = (type: number, profile: string, mode: number) => [
  `a=rtpmap:${type} H264/90000`,
  `a=rtcp-fb:${type} goog-remb`,
  `a=rtcp-fb:${type} nack pli`,
  `a=fmtp:${type} level-asymmetry-allowed=1;packetization-mode=${mode};profile-level-id=${profile}`,
];
/**
 * The empty string at the end closes the text with a line break, so what a test appends starts on
 * a line of its own, in the sound's section.
 */
const OFFER = [
  'v=0',
  'a=group:BUNDLE 0 1',
  'm=video 9 UDP/TLS/RTP/SAVPF 96 102 103 104',
  'a=mid:0',
  'a=sendrecv',
  'a=candidate:1 1 udp 2113937151 1875.local 33098 typ host',
  'a=rtpmap:96 VP8/90000',
  ...H264(102, '42001f', 0),
  ...H264(103, '42e01f', 1),
  ...H264(104, '640034', 1),
  'm=audio 9 UDP/TLS/RTP/SAVPF 9 111',
  'a=mid:1',
  'a=sendrecv',
  'a=rtpmap:9 G722/8000',
  'a=rtpmap:111 opus/48000/2',
  'a=fmtp:111 minptime=10',
  '',
].join('\r\n');

// Format 102 has packetization mode 0 and is passed over, so 103 is the first that fits. 104 is
// taken when its profile is asked for.
test.each([
  ['the first profile that the offer names', undefined, 103],
  ['the profile in which the picture arrives', '640034', 104],
  ['another one when the offer lacks it', '4d001f', 103],
])('the answer takes %s', (_case, profile, payloadType) => {
  const { description, media } = narrowOffer(OFFER, 'sendonly', profile);
  expect(media.map((one) => [one.kind, one.payloadType])).toEqual([
    ['picture', payloadType],
    ['sound', 111],
  ]);
  expect(description.match(/^m=.*$/gm)?.map((line) => line.trim())).toEqual([
    `m=video 9 UDP/TLS/RTP/SAVPF ${payloadType}`,
    'm=audio 9 UDP/TLS/RTP/SAVPF 111',
  ]);
  expect(description.match(/^a=sendonly/gm)).toHaveLength(2);
  expect(description).not.toMatch(/VP8|G722|candidate|goog-remb/);
});

test.each([
  ['no H.264 with packetization mode 1', OFFER.replaceAll('packetization-mode=1', 'packetization-mode=0')],
  ['no Opus', OFFER.replace('opus', 'speex')],
  ['nothing', 'v=0\r\n'],
])('an offer with %s is refused', (_case, offer) => {
  expect(() => narrowOffer(offer, 'sendonly')).toThrow(/The offer/);
});

// Both offers still name 102, 103 and 104, so the result stays 103. Building a pattern from a
// format's name, or searching again for each repeated 96, would show as lost time.
test.each([
  ['formats that are patterns', OFFER.replace('96 102', `(a+)+b 102`).concat(`a=rtpmap:${'a'.repeat(60)}\r\n`)],
  ['thousands of formats', OFFER.replace('96 102', `${'96 '.repeat(20_000)}102`).concat('a=x\r\n'.repeat(20_000))],
])('an offer with %s does not block the service', (_case, offer) => {
  const startedAt = performance.now();
  expect(narrowOffer(offer, 'sendonly').media[0]?.payloadType).toBe(103);
  expect(performance.now() - startedAt).toBeLessThan(500);
});

test('the answer names the bitrate to begin with, and only for the picture', () => {
  // The Opus line names no packetization mode, so it stays as it was.
  const lines = withBitrates(narrowOffer(OFFER, 'sendonly').description, 8000).match(/^a=fmtp.*$/gm);
  expect(lines?.map((line) => line.trim())).toEqual([
    expect.stringMatching(/;x-google-min-bitrate=8000;x-google-start-bitrate=8000$/),
    'a=fmtp:111 minptime=10',
  ]);
});
