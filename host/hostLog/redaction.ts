/** Removes credentials from text before it reaches a file, the clipboard or a person. */

import { MASK, maskSensitiveLogLine } from '../../bridge/masking';

/**
 * A space stands for an optional hyphen or underscore: "api key" matches "apikey", "api_key" and
 * "api-key", and also "apiKey" because the patterns ignore case.
 */
const joined = (words: string) => words.replaceAll(' ', '[_-]?');
const KEYS = [
  'password',
  'passwd',
  'pwd',
  'pass',
  'access token',
  'refresh token',
  'id token',
  'token',
  'api key',
  'client secret',
  'secret',
  'oauth token',
  'stream key',
];
/**
 * Words such as "code" and "state" are common in ordinary text, so they count only after `?` or
 * `&`.
 */
const QUERY_KEYS = ['code', 'access token', 'refresh token', 'token', 'state', 'session', 'sid', 'password'];

/** Only whole words count as keys: "stream_token" and "secretKey" do not match. */
const AUTHORIZATION = /\b(authorization["']?\s*[:=]\s*["']?)(?:(?:bearer|basic|digest)\s+)?[^\s,;"']+/gi;
const BEARER = /\bbearer\s+[\w.~+/=-]+/gi;
/**
 * A cookie header holds several pairs separated by semicolons, so everything up to the end of the
 * line goes.
 */
const COOKIE = /\b((?:set-)?cookie\s*[:=]\s*)[^\r\n]*/gi;
const KEY_AND_VALUE = new RegExp(`\\b((?:${KEYS.map(joined).join('|')})["']?\\s*[:=]\\s*["']?)[^\\s,;&"']+`, 'gi');
const QUERY = new RegExp(`([?&](?:${QUERY_KEYS.map(joined).join('|')})=)[^&\\s"']*`, 'gi');

export const redactLogLine = (line: unknown, streamKeys: readonly string[] = []): string =>
  maskSensitiveLogLine(String(line ?? ''), streamKeys)
    .replace(AUTHORIZATION, `$1${MASK}`)
    .replace(BEARER, `bearer ${MASK}`)
    .replace(COOKIE, `$1${MASK}`)
    .replace(KEY_AND_VALUE, `$1${MASK}`)
    .replace(QUERY, `$1${MASK}`);

/**
 * The arrow function keeps the index that `map` passes from arriving as `streamKeys`.
 */
export const redactLogLines = (lines: unknown): string[] =>
  Array.isArray(lines) ? lines.map((line) => redactLogLine(line)) : [];
