import { createHmac, randomBytes } from 'node:crypto';
import { asList, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { RtmpDestination } from '../media';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';

/** A destination as the Studio may see it, with the address that only the media server gets. */
export type Destination = {
  destinationId: string;
  destinationName: string;
  platform: string;
  /** The last known state of the stream at the destination. */
  state: 'connecting' | 'publishing' | 'failed';
  /** What the operator reads instead of the media server's words when nothing can be sent there. */
  failure?: string;
  target: RtmpDestination;
};

/** FFmpeg reads its options in lines of at most a thousand bytes. */
const LONGEST_ADDRESS = 900;
/** Each has an FFmpeg of its own, on the computer that carries every show. */
const MOST_DESTINATIONS = 50;
const FINGERPRINT_KEY = randomBytes(32);
const fingerprint = ({ server, streamKey }: Address): string =>
  createHmac('sha256', FINGERPRINT_KEY).update(`${server}/${streamKey}`).digest('hex').slice(0, 24);

const refuse = (name: string, reason: string) =>
  new Refusal(400, `${name || 'A destination'} ${reason}`, { code: 'DESTINATION_NOT_USABLE' });

type Address = Pick<RtmpDestination, 'server' | 'streamKey'>;

/** Some addresses have the stream key as the last part of their path. */
const splitAddress = (address: string): Address => {
  const [, server = address, streamKey = ''] = address.match(/^([a-z]+:\/\/.+)\/([^/]+)$/i) ?? [];
  return { server, streamKey };
};

/** Accepts only RTMP: the address goes to FFmpeg, which would also write files. */
const rtmpAddress = (item: Fields): Address => {
  const server = asText(item.serverURL);
  const streamKey = asText(item.streamKey);
  const name = asText(item.destinationName);
  const hasGap = (text: string) => /[\s\p{Cc}]/u.test(text);
  if (hasGap(streamKey)) throw refuse(name, 'has a stream key with a blank or line break inside. Copy the key again.');
  const isRtmp = /^rtmps?:\/\/[^\s/]+/i.test(server) && !hasGap(server);
  if (!isRtmp) throw refuse(name, 'needs a server address that begins with rtmp:// or rtmps://');
  if (Buffer.byteLength(server + streamKey) > LONGEST_ADDRESS) throw refuse(name, 'has an address that is too long.');
  return streamKey ? { server: server.replace(/\/+$/, ''), streamKey } : splitAddress(server);
};

const readDestination = (item: Fields, userId: string, connected: ConnectedAccounts): Destination => {
  const destinationName = asText(item.destinationName) || asText(item.serviceName);
  const shown = { destinationName, platform: asText(item.platform), state: 'connecting' } as const;
  const givenId = asText(item.destinationId);
  if (item.serverURL !== undefined) {
    const address = rtmpAddress(item);
    // The item's key holds the stream key, so it must not appear in answers and events.
    const destinationId = givenId || fingerprint(address);
    return { ...shown, destinationId, target: { destinationId, ...address } };
  }
  const found = connected.findDestination(userId, givenId);
  if (!found) throw refuse(destinationName, 'is not among your connected accounts.');
  if (!found.isAllowedStream) throw refuse(destinationName, 'does not allow VarNelo to stream.');
  const failure = `This is a practice account, nothing goes to ${shown.platform}. Choose Custom RTMP, and enter the server and key that ${shown.platform} shows you.`;
  return {
    ...shown,
    failure,
    destinationId: givenId,
    target: { destinationId: givenId, ...splitAddress(found.rtmpUrl) },
  };
};

export const readDestinations = (given: unknown, userId: string, connected: ConnectedAccounts): Destination[] => {
  const items = asList(given);
  if (items.length > MOST_DESTINATIONS)
    throw new Refusal(400, `A broadcast has at most ${MOST_DESTINATIONS} destinations.`);
  const destinations = items.map((item) => readDestination(item, userId, connected));
  return [...new Map(destinations.map((destination) => [destination.destinationId, destination])).values()];
};

/** A server that the operator has entered, and no account of a platform. */
export const isOwnServer = ({ platform }: Fields | Destination): boolean => platform === 'Custom RTMP';

export const shownDestination = ({ destinationId, destinationName, platform, state }: Destination) => ({
  destinationId,
  destinationName,
  platform,
  status: state,
  publishing: state === 'publishing',
});
