import { findPlatform, PLATFORM_KEYS } from '../../bridge/broadcast/platformTable';

/** Converts the many spellings of platform names in servers, phone apps and stored records. */

const SPELLINGS = new Map<string, string>(
  PLATFORM_KEYS.flatMap((key) => (findPlatform(key)?.spellings ?? []).map((spelling) => [spelling, key] as const)),
);

export const normalizePlatformKey = (value: unknown): string => {
  const text = String(value ?? '')
    .trim()
    .toLowerCase();
  return SPELLINGS.get(text) ?? text;
};

/** The name in the user API, which knows only platforms with accounts. Any other name is returned unchanged. */
export const normalizePlatformName = (value: string): string => {
  const platform = findPlatform(normalizePlatformKey(value));
  return platform?.sentBy?.startsWith('account') ? platform.name : value;
};

/** The name in the media API. */
export const desktopPlatformToMobilePlatform = (value: unknown): string => {
  // A record may contain the key itself, which has a capital letter.
  const key = value === 'amazonVero' ? value : normalizePlatformKey(value);
  return findPlatform(key)?.name ?? (String(value ?? '') || 'Custom RTMP');
};
