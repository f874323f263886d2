/** Reads the answers of the media API. Its versions use different names and structures. */

import type { ActiveVero, WebrtcOwnerIngestSession, WhipIngest } from '../../bridge/broadcast/stream';
import { type Fields, fieldsOf, firstText, trimmedText } from '../../bridge/reading';
import type { ApiAnswer } from '../api/http';

/**
 * Shown when an answer lacks what publishing needs and has no message of its own.
 */
export const INGEST_NOT_STARTED = "Your WebRTC live stream couldn't be started. Please try again";

/**
 * The record may be wrapped in `data` or be the body itself.
 */
export const recordIn = (body: unknown): Fields => fieldsOf(fieldsOf(body).data || body);
/** Ids may be sent as numbers. */
const first = (...values: unknown[]): string => String(values.find(Boolean) ?? '');

/**
 * Even a successful status is not enough: without a stream id, a WHIP address and a token the page
 * could not publish, so this throws.
 */
export const readOwnerIngest = ({ status, data }: ApiAnswer): WebrtcOwnerIngestSession => {
  const record = recordIn(data);
  const ingest = fieldsOf(record.ingest);
  const streamId = first(record.streamId, record.streamID, record.id, record._id, ingest.streamId);
  const whipUrl = firstText(ingest.whipUrl);
  if (!streamId || !whipUrl || !firstText(fieldsOf(ingest.authorization).token))
    throw new Error(firstText(record.message) || INGEST_NOT_STARTED);
  // `ingest` is passed on as it came; only its address and token have been checked.
  // `shortUserToken` may be empty here.
  return {
    ok: true,
    status,
    streamId,
    shortUserToken: first(record.shortUserToken, record.shortToken, record.userToken),
    outputUrl: whipUrl,
    ingest: ingest as WhipIngest,
    transport: first(record.transport, 'webrtc'),
    inputProtocol: first(record.inputProtocol, 'whip'),
    raw: data,
  };
};

export const PUBLISHING_NOT_STARTED = "Your live stream couldn't be started. Please try again";

/** Reads the address to which the stream must be sent. The service forwards it from there. */
export const readPublishSession = ({ data }: ApiAnswer) => {
  const record = recordIn(data);
  const ingest = fieldsOf(record.ingest);
  const streamId = first(record.streamId, record.streamID, record.id);
  const shortUserToken = first(record.shortUserToken, record.shortToken, record.userToken);
  // Unlike for WHIP, the short token is required here.
  if (!streamId || !shortUserToken) throw new Error(firstText(record.message) || PUBLISHING_NOT_STARTED);
  const { outputUrl, ingestUrl, publishUrl, rtmpPublishUrl } = record;
  // The order decides which address is used: those of the record come before those in `ingest`,
  // and `outputUrl` leads in both.
  const addresses = [outputUrl, ingestUrl, publishUrl, rtmpPublishUrl, ingest.outputUrl, ingest.ingestUrl];
  const address = firstText(...[...addresses, ingest.publishUrl].map(trimmedText));
  // The stream may already exist on the service at this point, but there is nowhere to send it.
  if (!address) throw new Error('The media server did not return a publish URL for this stream.');
  return { streamId, shortUserToken, outputUrl: address, raw: data };
};

export const readActiveVero = ({ status, data }: ApiAnswer): ActiveVero => {
  const body = fieldsOf(data);
  // `vero` is a record in one version, and a flag in another.
  const record = fieldsOf(
    [body.data, body.vero, body.stream, body.session].find((part) => part instanceof Object) ?? body,
  );
  // Takes the first name with a usable value and turns it into text, so `false`, 0 and missing
  // fields all give an empty string.
  const field = (...names: string[]) => first(...names.map((name) => record[name]));
  const streamId = field('streamId', 'streamID', 'veroStreamId', 'mediaSessionId', 'sessionId', 'id', '_id');
  // For `{ vero: true, streamId: 7 }` no part is an object, so the body is the record. The flag
  // reads as `'true'` and the id as `'7'`, which together count as on air. Without a flag, a
  // status such as `running` is enough.
  const saysVero = field('isVero', 'vero', 'active') !== '' || /vero|running/i.test(field('status', 'state'));
  // A broadcast without an id is reported as not on air. The preview and playback addresses stand
  // in for each other when one is missing.
  return {
    ok: true,
    status,
    isVero: saysVero && streamId !== '',
    streamId,
    title: field('title', 'streamTitle', 'name'),
    previewUrl: field('previewUrl', 'playbackUrl', 'hlsUrl', 'playerUrl'),
    playbackUrl: field('playbackUrl', 'previewUrl', 'hlsUrl', 'playerUrl'),
    startedAt: record.startedAt || record.createdAt || record.startTime || null,
    broadcastSource: field('broadcastSource'),
    destinations: [record.destinations, record.selectedDestinations].find(Array.isArray) ?? [],
    raw: data,
  };
};
