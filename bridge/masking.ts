export const MASK = '***';

/** A shorter key is too often an ordinary word. Inside an address it is masked all the same. */
const SHORTEST_SOUGHT_KEY = 8;

const RTMP_ADDRESS = /(rtmps?:\/\/[^\s"'?#/]*)([^\s"'?#]*)(?:[?#][^\s"']*)?/gi;
const INGEST_TOKEN = /^(\/vero\/[^/]+\/)[^/]+/i;
/**
 * Also matches text that only begins like a token, and leaves it unchanged. Otherwise the search would restart at each
 * letter.
 */
const WEB_TOKEN = /\beyJ[\w-]+(\.[\w-]+\.[\w-]+)?/g;

const maskLastSegment = (path: string): string => {
  const segments = path.split('/');
  const last = segments.findLastIndex(Boolean);
  return last < 0 ? path : segments.with(last, MASK).join('/');
};

/** Query and fragment are removed first: a slash in them would hide which part of the path is the key. */
const maskAddress = (_whole: string, server: string, path: string): string =>
  server + maskLastSegment(path.replace(INGEST_TOKEN, `$1${MASK}`));

/**
 * Removes stream keys and access tokens from a text before anybody reads it. Callers pass the keys in use, because a
 * server may repeat one anywhere. The longest key is replaced first, since one key may be the beginning of another.
 */
export const maskSensitiveLogLine = (line: string, streamKeys: readonly (string | undefined)[] = []): string =>
  streamKeys
    .flatMap((key = '') => (key.length < SHORTEST_SOUGHT_KEY ? [] : [key]))
    .sort((one, other) => other.length - one.length)
    .reduce((text, key) => text.replaceAll(key, MASK), line)
    .replace(RTMP_ADDRESS, maskAddress)
    .replace(WEB_TOKEN, (found: string, rest?: string) => (rest ? MASK : found));
