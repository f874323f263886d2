/** Edits session descriptions as text, because browsers have no other way to set these values. */

import { isPositive } from './stats';

const OPUS = /^a=rtpmap:(\d+) opus\/48000(?:\/\d+)?[ \t]*$/im;

/** The Opus format in a session description, with its parameters in their order. */
export const findOpus = (sdp: string) => {
  const [rtpmapLine, payloadType] = sdp.match(OPUS) ?? [];
  if (!rtpmapLine) return undefined;
  const [fmtpLine, listed = ''] = sdp.match(new RegExp(`^a=fmtp:${payloadType} (.*)$`, 'm')) ?? [];
  const pairs = listed
    .split(';')
    .filter((parameter) => parameter.trim())
    .map((parameter): [string, string] => {
      const [name = '', ...value] = parameter.split('=');
      return [name.trim().toLowerCase(), value.join('=').trim()];
    });
  return { payloadType, rtpmapLine, fmtpLine, parameters: new Map(pairs) };
};

/** Sets Opus up for music. By default, browsers send mono at about 32 kbit/s, and nothing during pauses. */
export const tuneOpusFmtp = (sdp: string, kbps: number | undefined): string => {
  const opus = findOpus(sdp);
  if (!opus || !isPositive(kbps)) return sdp;
  const wanted = {
    stereo: 1,
    'sprop-stereo': 1,
    useinbandfec: 1,
    usedtx: 0,
    maxaveragebitrate: Math.round(kbps * 1000),
  };
  const parameters = new Map<string, string | number>([...opus.parameters, ...Object.entries(wanted)]);
  const line = `a=fmtp:${opus.payloadType} ${[...parameters].map((pair) => pair.join('=')).join(';')}`;
  return opus.fmtpLine
    ? sdp.replace(opus.fmtpLine, () => line)
    : sdp.replace(opus.rtpmapLine, () => `${opus.rtpmapLine}\r\n${line}`);
};

/** Sets the bitrate at the start. By default, browsers start with 300 kbit/s and take many seconds to raise it. */
export const addStartBitrateHint = (sdp: string, kbps: number | undefined): string => {
  if (!isPositive(kbps)) return sdp;
  return sdp.replace(/^a=fmtp:\d+ .*packetization-mode=1.*$/gm, (line) =>
    /x-google-start-bitrate/i.test(line) ? line : `${line};x-google-start-bitrate=${Math.round(kbps)}`,
  );
};

type Section = { kind: string; mid: string | undefined; text: string };

const splitSdpSections = (sdp: string): { session: string; sections: Section[] } => {
  const parts = sdp.split(/^(?=m=)/m);
  const session = sdp.startsWith('m=') ? '' : (parts.shift() ?? '');
  const sections = parts.map((text) => ({
    kind: text.match(/^m=(\S*)/)?.[1] ?? '',
    mid: text.match(/^a=mid:(\S+)/m)?.[1],
    text,
  }));
  return { session, sections };
};

export const describeSections = (sdp: string): string =>
  splitSdpSections(sdp)
    .sections.map(({ kind, mid = '-' }) => `${kind} mid ${mid}`)
    .join(', ') || 'no media sections';

const inactiveSection = ({ kind, mid, text }: Section, ending: string): string => {
  const [, , protocol = 'UDP/TLS/RTP/SAVPF', format = '0'] = (text.split(/\r?\n/, 1)[0] ?? '').split(' ');
  const lines = [`m=${kind} 0 ${protocol} ${format}`, 'c=IN IP4 0.0.0.0', mid && `a=mid:${mid}`, 'a=inactive'];
  return lines.filter(Boolean).join(ending) + ending;
};

/**
 * Adds the sections that some servers leave out. Browsers accept only answers with all sections of the offer, in order.
 */
export const repairWhepAnswerMedia = (offer: string, answer: string): string => {
  const offered = splitSdpSections(offer).sections;
  const { session, sections } = splitSdpSections(answer);
  const isInPlace = ({ kind, mid }: Section, index: number) => {
    const answered = sections[index];
    return answered?.kind === kind && (!mid || !answered.mid || answered.mid === mid);
  };
  if (sections.length === 0 || sections.length > offered.length || offered.every(isInPlace)) return answer;

  const ending = answer.includes('\r\n') ? '\r\n' : '\n';
  const isUnclaimed = ({ mid }: Section) => !mid || offered.every((section) => section.mid !== mid);
  let remaining = sections;
  let repaired = session;
  for (const wanted of offered) {
    const found =
      remaining.find(({ mid }) => mid && mid === wanted.mid) ??
      remaining.find((section) => section.kind === wanted.kind && isUnclaimed(section));
    if (found && found.kind !== wanted.kind) return answer;
    remaining = remaining.filter((section) => section !== found);
    if (found) repaired += found.text.endsWith('\n') ? found.text : found.text + ending;
    else repaired += inactiveSection(wanted, ending);
  }
  return remaining.length > 0 ? answer : repaired;
};
