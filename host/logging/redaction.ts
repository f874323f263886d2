/** Removes credentials from text before it reaches a file, the clipboard or a person. */

const MASK = '***';

/**
 * Lets one entry cover several spellings: "access token" matches access_token, access-token and
 * accesstoken.
 */
const joined = (words: string) => words.replaceAll(' ', '[_-]?');
const KEYS = [
  ...['password', 'passwd', 'pwd', 'pass', 'access token', 'refresh token', 'id token', 'token', 'api key'],
  ...['client secret', 'secret', 'oauth token'],
];
/**
 * `code`, `state`, `session` and `sid` count only after ? or &, so a plain "state: live" stays
 * readable.
 */
const QUERY_KEYS = ['code', 'access token', 'refresh token', 'token', 'state', 'session', 'sid', 'password'];

/** A key is a whole word: "stream_token" and "secretKey" are other words. */
const AUTHORIZATION = /\b(authorization["']?\s*[:=]\s*["']?)(?:(?:bearer|basic|digest)\s+)?[^\s,;"']+/gi;
const BEARER = /\bbearer\s+[\w.~+/=-]+/gi;
/**
 * Masks the rest of the line, because one header can hold several cookies separated by semicolons
 * and spaces.
 */
const COOKIE = /\b((?:set-)?cookie\s*[:=]\s*)[^\r\n]*/gi;
/**
 * The value ends at a space, comma, semicolon, ampersand or quote: "token=abc, user=x" becomes
 * "token=***, user=x".
 */
const KEY_AND_VALUE = new RegExp(`\\b((?:${KEYS.map(joined).join('|')})["']?\\s*[:=]\\s*["']?)[^\\s,;&"']+`, 'gi');
const QUERY = new RegExp(`([?&](?:${QUERY_KEYS.map(joined).join('|')})=)[^&\\s"']*`, 'gi');

/**
 * The query is matched in a group of its own, which the replacement leaves out.
 */
const RTMP_ADDRESS = /\b(rtmps?:\/\/[^\s"'?#]*)([?#][^\s"']*)?/gi;
const WEB_TOKEN = /\beyJ[\w-]*\.[\w-]+\.[\w-]+/g;

const maskAddress = (address: string): string => {
  const [, start = '', path = ''] = address.match(/^(rtmps?:\/\/[^/]*)(\/.*)?$/i) ?? [];
  const segments = path.split('/');
  const last = segments.findLastIndex((segment) => segment !== '');
  if (last > 0) segments[last] = MASK;
  return start + segments.join('/');
};

/** Stream keys and access tokens. */
export const maskSensitiveLogLine = (line: string): string =>
  line.replace(RTMP_ADDRESS, (_whole, address: string) => maskAddress(address)).replace(WEB_TOKEN, MASK);

/**
 * Null and undefined give an empty line.
 */
export const redactLogLine = (line: unknown): string =>
  maskSensitiveLogLine(String(line ?? ''))
    .replace(AUTHORIZATION, `$1${MASK}`)
    .replace(BEARER, `bearer ${MASK}`)
    .replace(COOKIE, `$1${MASK}`)
    .replace(KEY_AND_VALUE, `$1${MASK}`)
    .replace(QUERY, `$1${MASK}`);

export const redactLogLines = (lines: unknown): string[] => (Array.isArray(lines) ? lines.map(redactLogLine) : []);
