type Platform = {
  /** As people read it, and as the servers call it. */
  name: string;
  /**
   * How operators send there: through a connected account (`account`), with an account and the stream key that the
   * platform shows them (`accountAndKey`), or with the address of any server (`server`). Only other devices of the account
   * can send to the remaining ones.
   */
  sentBy?: 'account' | 'accountAndKey' | 'server';
  /** Its other names in servers, phone apps and stored records. */
  spellings?: readonly string[];
  /** Its abbreviation beside messages and viewers. */
  short?: string;
  /** A text with one of these words in it means this platform. If there are none, its key is the word. */
  words?: readonly string[];
};

/** Every platform, in the order of the Destinations dialog. */
export const PLATFORMS = {
  youtube: { name: 'YouTube', sentBy: 'account', spellings: ['google'], short: 'yt' },
  facebook: { name: 'Facebook', sentBy: 'account', short: 'fb' },
  twitch: { name: 'Twitch', sentBy: 'account', short: 'tw' },
  linkedin: { name: 'LinkedIn', sentBy: 'account', short: 'in' },
  instagram: { name: 'Instagram', sentBy: 'accountAndKey' },
  tiktok: { name: 'TikTok', sentBy: 'accountAndKey', spellings: ['tik tok'] },
  kick: { name: 'Kick', sentBy: 'account' },
  telegram: { name: 'Telegram', sentBy: 'account' },
  rtmp: {
    name: 'Custom RTMP',
    sentBy: 'server',
    spellings: ['custom rtmp', 'customrtmp', 'custom-rtmp', 'custom_rtmp'],
    words: ['customrtmp', 'custom rtmp', 'custom-rtmp'],
  },
  vimeo: { name: 'Vimeo' },
  amazonVero: { name: 'Amazon Live', spellings: ['amazon live'], words: ['amazon'] },
  snapstream: { name: 'SnapStream', words: ['snap'] },
  varnelo: { name: 'VarNelo' },
} as const satisfies Record<string, Platform>;

export type PlatformKey = keyof typeof PLATFORMS;
export const PLATFORM_KEYS = Object.keys(PLATFORMS) as PlatformKey[];

/** Undefined for a platform that Studio does not know. */
export const findPlatform = (key: string): Platform | undefined =>
  Object.hasOwn(PLATFORMS, key) ? PLATFORMS[key as PlatformKey] : undefined;

/** Whether operators can send to it from this Studio. */
export const isDestinationPlatform = (key: string): boolean => findPlatform(key)?.sentBy !== undefined;
