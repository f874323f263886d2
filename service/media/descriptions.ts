/** Session descriptions: choosing one format from an offer, and completing the library's answer. */

import type { Kind } from './peers';

/** One section of an offer, with the chosen format. */
export type OfferedMedia = { kind: Kind; mid: string; payloadType: number; parameters: string };
type Format = { payloadType: number; encoding: string; parameters: string };
type Direction = 'sendonly' | 'recvonly';

/**
 * Reads the section in one pass, and each format once, however often it names them: anybody with a watch page's link can
 * send an offer.
 */
const formatsOf = (section: string): Format[] => {
  const offered = section.match(/^m=\S+ \S+ \S+ (.*)$/m)?.[1] ?? '';
  const said = new Map<string, string>();
  for (const [, about, text = ''] of section.matchAll(/^a=((?:rtpmap|fmtp):\d+) (.*)$/gm)) said.set(`${about}`, text);
  return [...new Set(offered.match(/\d+/g))].map((type) => ({
    payloadType: Number(type),
    encoding: said.get(`rtpmap:${type}`)?.trim().toLowerCase() ?? '',
    parameters: said.get(`fmtp:${type}`)?.trim() ?? '',
  }));
};
export const profileOf = (parameters: string): string | undefined =>
  parameters.match(/profile-level-id=([0-9a-f]{6})/i)?.[1]?.toLowerCase();

const chooseFormat = (section: string, kind: Kind, wantedProfile: string | undefined): Format | undefined => {
  const formats = formatsOf(section);
  if (kind === 'sound') return formats.find(({ encoding }) => encoding === 'opus/48000/2');
  const usable = formats.filter(
    ({ encoding, parameters }) => encoding === 'h264/90000' && parameters.includes('packetization-mode=1'),
  );
  return usable.find(({ parameters }) => profileOf(parameters) === wantedProfile) ?? usable[0];
};

const UNWANTED = [
  // Without these two, the browser keeps to the bitrate in the answer. On one computer there is no bandwidth to
  // estimate, and a brief drop of the estimate would shrink the picture.
  /^a=rtcp-fb:\S+ (transport-cc|goog-remb)/,
  // The browser finds us, so its own candidates are not needed. They are often names that need a network-wide lookup.
  /^a=(candidate|end-of-candidates)/,
  /^a=extmap/,
];

const narrowSection = (section: string, { payloadType }: Format, direction: Direction): string =>
  section
    .split('\r\n')
    .filter((line) => {
      const about = line.match(/^a=(?:rtpmap|fmtp|rtcp-fb):(\d+)/)?.[1];
      if (about !== undefined && Number(about) !== payloadType) return false;
      return !UNWANTED.some((unwanted) => unwanted.test(line));
    })
    .join('\r\n')
    .replace(/^(m=\S+ \S+ \S+) .*$/m, `$1 ${payloadType}`)
    .replace(/^a=sendrecv$/m, `a=${direction}`);

/**
 * Leaves one format in each section: H.264 with packetization mode 1 for the picture, Opus for the sound. Media flows
 * one way, even if the browser offers both.
 */
export const narrowOffer = (offer: string, direction: Direction, wantedProfile?: string) => {
  const [session = '', ...sections] = offer.replace(/\r?\n/g, '\r\n').split(/^(?=m=)/m);
  if (sections.length > 2) throw new Error('The offer must hold one picture and one sound.');
  const media: OfferedMedia[] = [];
  const narrowed = sections.map((section) => {
    const kind = section.startsWith('m=video') ? 'picture' : 'sound';
    const format = chooseFormat(section, kind, wantedProfile);
    const mid = section.match(/^a=mid:(\S+)/m)?.[1];
    if (!format || mid === undefined) throw new Error('The offer must hold H.264 with packetization mode 1, and Opus.');
    media.push({ kind, mid, payloadType: format.payloadType, parameters: format.parameters });
    return narrowSection(section, format, direction);
  });
  if (media.length === 0) throw new Error('The offer holds no picture and no sound.');
  return { description: session + narrowed.join(''), media };
};

/** Without these values, a browser starts at 300 kbit/s and shrinks the picture to fit. */
export const withBitrates = (answer: string, maxBitrateKbps: number): string =>
  answer.replace(
    /^a=fmtp:\S+ .*packetization-mode=1[^\r\n]*/gm,
    `$&;x-google-min-bitrate=${maxBitrateKbps};x-google-start-bitrate=${maxBitrateKbps}`,
  );
