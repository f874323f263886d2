export const MASK = '***';

/** A shorter key is an ordinary word too often; inside an address it is masked all the same. */
const SHORTEST_SOUGHT_KEY = 8;

const RTMP_ADDRESS = /(rtmps?:\/\/[^\s"'?#/]*)([^\s"'?#]*)(?:[?#][^\s"']*)?/gi;
const INGEST_TOKEN = /^(\/vero\/[^/]+\/)[^/]+/i;
/** What only begins like a token is matched as well, and stays: the search would start again at each of its letters. */
const WEB_TOKEN = /\beyJ[\w-]+(\.[\w-]+\.[\w-]+)?/g;

const maskLastSegment = (path: string): string => {
  const segments = path.split('/');
  const last = segments.findLastIndex(Boolean);
  return last < 0 ? path : segments.with(last, MASK).join('/');
};

/** Query and fragment go first: a slash in them would otherwise hide which part of the path is the key. */
const maskAddress = (_whole: string, server: string, path: string): string =>
  server + maskLastSegment(path.replace(INGEST_TOKEN, `$1${MASK}`));

/**
 * Takes stream keys and access tokens out of a text before anybody reads it. Whoever knows the keys in use names them:
 * a server may repeat one in any sentence. The longest goes first, since one key may be the beginning of another.
 */
export const maskSensitiveLogLine = (line: string, streamKeys: readonly (string | undefined)[] = []): string =>
  streamKeys
    .flatMap((key = '') => (key.length < SHORTEST_SOUGHT_KEY ? [] : [key]))
    .sort((one, other) => other.length - one.length)
    .reduce((text, key) => text.replaceAll(key, MASK), line)
    .replace(RTMP_ADDRESS, maskAddress)
    .replace(WEB_TOKEN, (found: string, rest?: string) => (rest ? MASK : found));
