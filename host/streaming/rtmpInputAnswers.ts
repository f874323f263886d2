/** Reads the media API's answers about inputs for outside encoders. Its versions use different names and structures. */

import type { RtmpInput } from '../../bridge/media/media';
import { type Fields, fieldsOf, firstText, trimmed, trimmedText } from '../../bridge/reading';
import type { ApiAnswer } from '../api/http';

/**
 * What the caller already knows about the input, used where the answer does not say it.
 */
type Known = { streamId?: string; name?: string };

/**
 * An empty address stays empty instead of becoming a single slash.
 */
const withSlash = (address: string): string => (!address || address.endsWith('/') ? address : `${address}/`);

/** Some versions use a flag, others one of several words. */
export const inputStatusOf = (record: Fields): Pick<RtmpInput, 'inputReady' | 'inputStatus' | 'status'> => {
  const { inputReady, ready, isReceiving, receiving } = record;
  const word = String(record.inputStatus || record.status || record.state || '').toLowerCase();
  // Flags and ready words come first, so a set flag wins over an error word. These words must
  // match entirely: `connected` is ready, while `disconnected` falls through to the offline test
  // below.
  if (inputReady || ready || isReceiving || receiving || ['ready', 'receiving', 'vero', 'connected'].includes(word))
    return { inputReady: true, inputStatus: word === 'vero' ? word : 'receiving', status: 'receiving' };
  if (/fail|error/.test(word)) return { inputReady: false, inputStatus: 'failed', status: 'error' };
  if (/offline|ended|disconnect/.test(word)) return { inputReady: false, inputStatus: 'offline', status: 'offline' };
  // An unknown word is passed on in `inputStatus`, but `status` is still `waiting`.
  return { inputReady: false, inputStatus: word || 'waiting', status: 'waiting' };
};

/**
 * Nothing is rejected here: missing fields become empty text or a default, so a caller that needs
 * the key or the address must check for it.
 */
export const readRtmpInput = ({ data }: ApiAnswer, known: Known): RtmpInput => {
  const body = fieldsOf(data);
  const root = fieldsOf(body.data || body.relay || body.stream || body.session || body);
  // Fields in `thirdPartyRtmp` replace those of the same name around it. If there is no `ingest`
  // or `rtmp`, the same part also serves as `ingest` below.
  const record = { ...root, ...fieldsOf(root.thirdPartyRtmp) };
  const ingest = fieldsOf(record.ingest || record.rtmp || record.thirdPartyRtmp);
  const preview = fieldsOf(record.preview);
  // Tries all names in one record before it moves to the next. With `record, ingest`, a `key` in
  // `record` therefore wins over a `streamKey` in `ingest`.
  const first = (names: readonly string[], ...records: Fields[]): string =>
    records.flatMap((one) => names.map((name) => trimmed(one[name]))).find(Boolean) ?? '';

  // Only `streamId` is accepted from `ingest`, not a general `id`. The id from the request is the
  // last resort.
  const streamId =
    first(['streamId', 'streamID', 'veroStreamId', 'mediaSessionId', 'id', '_id'], record) ||
    first(['streamId'], ingest) ||
    trimmedText(known.streamId);
  const streamKey = first(['streamKey', 'key', 'stream_key'], record, ingest);
  const ingestUrl = first(['ingestUrl', 'publishUrl', 'rtmpPublishUrl'], record, ingest);
  const server = first(['ingestServerUrl', 'serverUrl', 'rtmpUrl', 'rtmpURL'], record, ingest);
  const flv = ['previewUrl', 'flvUrl', 'httpFlvUrl', 'playerUrl'];
  // The order is by preference: player addresses of the record, then the preview's own, then
  // general playback, and `ingest` last.
  const previewUrl =
    first(flv, record) ||
    first(['url', 'flvUrl'], preview) ||
    first(['playbackUrl', 'hlsUrl'], record) ||
    first(flv, ingest);
  const credentials = fieldsOf(
    record.previewAuthorization || preview.authorization || ingest.previewAuthorization || ingest.authorization,
  );
  const token = trimmedText(credentials.token);

  // A publish address that ends in `/app/k1`, with the key `k1`, gives a server address that ends
  // in `/app/`. Without a relay id, stream `42` gets the id `third-party-rtmp-42`. A key version
  // that is not a number becomes 0.
  return {
    id: first(['relayId', 'slotId'], record) || `third-party-rtmp-${streamId}`,
    streamId,
    name: first(['name'], record) || trimmedText(known.name) || 'OBS RTMP',
    sourceType: record.sourceType === 'desktop-rtmp' ? 'desktop-rtmp' : 'external-rtmp',
    viewerLabel: first(['viewerLabel'], record) || 'OBS / External RTMP',
    // Some versions send server and key as one address.
    ingestServerUrl: withSlash(
      server || (ingestUrl.endsWith(streamKey) ? ingestUrl.slice(0, -streamKey.length) : ingestUrl),
    ),
    streamKey,
    keyVersion: Number(record.keyVersion || ingest.keyVersion) || 0,
    previewUrl,
    playbackUrl: first(['playbackUrl'], record, preview, ingest) || previewUrl,
    whepPreviewUrl: first(['whepPreviewUrl', 'whepUrl'], record, preview, ingest),
    authorization: token ? { scheme: firstText(credentials.scheme) || 'Bearer', token } : null,
    iceServers: [preview, record, ingest].map((one) => one.iceServers).find(Array.isArray),
    ...inputStatusOf(record),
  };
};
