import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { maskSensitiveLogLine } from '../../../../bridge/masking';
import { trimmed } from '../../../../bridge/reading';
import { isSelected } from './selection';

/** An IP address, or a name without a dot, needs a port before the path: `rtmp://127.0.0.1:1935/live`. */
const RTMP_SERVER_URL_PATTERN =
  /^rtmps?:\/\/[a-z\d.-]+(?:\.[a-z]{2,}|:\d+|\/|$)(?::\d+)?(?:\/[\w.~:/?#[\]@!$&'()*+,;=-]*)?$/i;

const LONGEST = { name: 80, address: 2048, key: 512 };

export type RtmpDraft = {
  name: string;
  rtmpUrl: string;
  streamKey: string;
  /** If left out, the account stays as it is. If empty, it is removed. */
  accountId?: string;
  accountName?: string;
};

export const validateRtmpDestination = (draft: RtmpDraft): { ok: true } | { ok: false; error: string } => {
  const name = trimmed(draft.name);
  const address = trimmed(draft.rtmpUrl);
  const key = trimmed(draft.streamKey);
  const refusals: [isRefused: boolean, error: string][] = [
    [!name, 'Enter a destination name'],
    [name.length > LONGEST.name, 'Destination name is too long'],
    [!address, 'Server URL is required'],
    [!key, 'Stream Key is required'],
    [address.length > LONGEST.address, 'Server URL is too long'],
    [key.length > LONGEST.key, 'Stream Key is too long'],
    [/\p{Cc}/u.test(key.replace(/[\u0080-\u009f]/g, '')), 'Stream Key contains invalid characters'],
    // Twitch lists its servers as `rtmp://…/app/{stream_key}`.
    [/\{.*\}/.test(address), 'Remove the part in braces from the server URL'],
    [!RTMP_SERVER_URL_PATTERN.test(address), 'Server URL is not valid'],
  ];
  const error = refusals.find(([isRefused]) => isRefused)?.[1];
  return error ? { ok: false, error } : { ok: true };
};

/** Some people copy the key into the address, too. It may be right: an app and a key can have the same name. */
export const endsWithKey = ({ rtmpUrl, streamKey }: Pick<RtmpDraft, 'rtmpUrl' | 'streamKey'>): boolean =>
  trimmed(rtmpUrl).split('/').filter(Boolean).at(-1) === trimmed(streamKey);

/** Never write a stream key to a log in any other form. */
export const maskStreamKey = (key: string | undefined): string => (key ? '••••••' : '(none)');

/** Masks stream keys. Use it for every text from a server that is logged or shown. */
export const withoutStreamKeys = (text: string, destinations: readonly DestinationRecord[]): string =>
  maskSensitiveLogLine(
    text,
    destinations.map(({ streamKey }) => streamKey),
  );

const isRtmp = ({ type }: DestinationRecord) => type === 'rtmp';

export const isVeroRtmpDestination = (destination: DestinationRecord): boolean =>
  isRtmp(destination) &&
  (destination.status === 'VERO' ||
    ['vero', 'starting', 'stopping', 'unconfirmed'].includes(destination.veroStatus ?? ''));

type Stream = Pick<DestinationRecord, 'rtmpUrl' | 'streamKey'>;

export const isSameStream = (one: Stream, other: Stream): boolean =>
  one.streamKey === trimmed(other.streamKey) && addressOf(one) === addressOf(other);
const addressOf = ({ rtmpUrl }: Stream): string => trimmed(rtmpUrl).replace(/\/+$/, '').toLowerCase();

/** A server drops one of two streams with the same key. */
export const hasDuplicateStream = (
  destinations: readonly DestinationRecord[],
  stream: Stream,
  ownId: string | null,
): boolean =>
  destinations.some(
    (destination) => isRtmp(destination) && destination.id !== ownId && isSameStream(destination, stream),
  );

export const applyRtmpDestinationEdit = (
  destinations: DestinationRecord[],
  id: string,
  draft: RtmpDraft,
): DestinationRecord[] =>
  destinations.map((destination) => {
    if (destination.id !== id) return destination;
    const edited: DestinationRecord = {
      ...destination,
      // A selected server that lacked its key can be used now.
      enabled: isSelected(destination),
      name: trimmed(draft.name) || destination.name,
      rtmpUrl: trimmed(draft.rtmpUrl),
      streamKey: trimmed(draft.streamKey),
      savedKeyId: isSameStream(destination, draft) ? destination.savedKeyId : '',
    };
    for (const field of ['accountId', 'accountName'] as const) {
      if (draft[field]) edited[field] = draft[field];
      else if (draft[field] === '') delete edited[field];
    }
    return edited;
  });
