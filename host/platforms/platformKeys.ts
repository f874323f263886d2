/** Converts the many spellings of platform names in servers, phone apps and stored records. */

/** The platforms at which an operator can connect an account. */
export const USER_ACCOUNT_PLATFORM_KEYS = [
  'facebook',
  'youtube',
  'linkedin',
  'twitch',
  'instagram',
  'tiktok',
  'kick',
  'telegram',
  'rtmp',
] as const;

export const isUserAccountPlatformKey = (key: string): boolean =>
  (USER_ACCOUNT_PLATFORM_KEYS as readonly string[]).includes(key);

const OTHER_SPELLINGS: Record<string, string> = {
  google: 'youtube',
  'tik tok': 'tiktok',
  'custom rtmp': 'rtmp',
  customrtmp: 'rtmp',
  'custom-rtmp': 'rtmp',
  custom_rtmp: 'rtmp',
  'amazon live': 'amazonVero',
};

export const normalizePlatformKey = (value: unknown): string => {
  const text = String(value ?? '')
    .trim()
    .toLowerCase();
  return Object.hasOwn(OTHER_SPELLINGS, text) ? (OTHER_SPELLINGS[text] ?? text) : text;
};

const USER_API_NAMES = new Map([
  ['youtube', 'YouTube'],
  ['facebook', 'Facebook'],
  ['twitch', 'Twitch'],
  ['linkedin', 'LinkedIn'],
  ['instagram', 'Instagram'],
  ['tiktok', 'TikTok'],
  ['kick', 'Kick'],
  ['telegram', 'Telegram'],
]);
const MEDIA_API_NAMES = new Map([
  ...USER_API_NAMES,
  ['rtmp', 'Custom RTMP'],
  ['amazonVero', 'Amazon Live'],
  ['vimeo', 'Vimeo'],
  ['snapstream', 'SnapStream'],
  ['varnelo', 'VarNelo'],
]);

/** The name in the user API. An unknown name is returned unchanged. */
export const normalizePlatformName = (value: string): string =>
  USER_API_NAMES.get(normalizePlatformKey(value)) ?? value;

/** The name in the media API. */
export const desktopPlatformToMobilePlatform = (value: unknown): string => {
  // A record may contain the key itself, which has a capital letter.
  const key = value === 'amazonVero' ? value : normalizePlatformKey(value);
  return MEDIA_API_NAMES.get(key) ?? (String(value ?? '') || 'Custom RTMP');
};
