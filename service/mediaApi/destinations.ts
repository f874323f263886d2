import { createHmac, randomBytes } from 'node:crypto';
import { asList, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { RtmpDestination } from '../media';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';

/** A destination as the Studio may see it, beside the address that only the media server gets. */
export type Destination = {
  destinationId: string;
  destinationName: string;
  platform: string;
  hasFailed: boolean;
  target: RtmpDestination;
};

const FINGERPRINT_KEY = randomBytes(32);
const fingerprint = (url: string): string =>
  createHmac('sha256', FINGERPRINT_KEY).update(url).digest('hex').slice(0, 24);

const refuse = (name: string, reason: string) =>
  new Refusal(400, `${name || 'A destination'} ${reason}`, { code: 'DESTINATION_NOT_USABLE' });

/** The address goes to a program that would also write files, so nothing but RTMP passes. */
const rtmpAddress = (item: Fields): string => {
  const [server, key] = [asText(item.serverURL), asText(item.streamKey)];
  const isRtmp = /^rtmps?:\/\/[^\s/]+/i.test(server) && !/[\s\p{Cc}]/u.test(server + key);
  if (!isRtmp)
    throw refuse(asText(item.destinationName), 'needs a server address that begins with rtmp:// or rtmps://');
  return key ? `${server.replace(/\/+$/, '')}/${key}` : server;
};

const readDestination = (item: Fields, userId: string, connected: ConnectedAccounts): Destination => {
  const destinationName = asText(item.destinationName) || asText(item.serviceName);
  const shown = { destinationName, platform: asText(item.platform), hasFailed: false };
  const givenId = asText(item.destinationId);
  if (item.serverURL !== undefined) {
    const url = rtmpAddress(item);
    // The item's key holds the stream key, so it cannot name the destination in answers and events.
    const destinationId = givenId || fingerprint(url);
    return { ...shown, destinationId, target: { destinationId, url } };
  }
  const found = connected.findDestination(userId, givenId);
  if (!found) throw refuse(destinationName, 'is not among your connected accounts.');
  if (!found.isAllowedStream) throw refuse(destinationName, 'does not allow VarNelo to stream.');
  return { ...shown, destinationId: givenId, target: { destinationId: givenId, url: found.rtmpUrl } };
};

export const readDestinations = (given: unknown, userId: string, connected: ConnectedAccounts): Destination[] => {
  const destinations = asList(given).map((item) => readDestination(item, userId, connected));
  return [...new Map(destinations.map((destination) => [destination.destinationId, destination])).values()];
};

export const shownDestination = ({ destinationId, destinationName, platform, hasFailed }: Destination) => ({
  destinationId,
  destinationName,
  platform,
  status: hasFailed ? 'failed' : 'publishing',
});
