import { HELP_URL } from '../../../config/outsideAddresses';

export type PlatformKind = 'accounts' | 'accountsWithDestinations' | 'accountWithRTMP' | 'custom';

export type PlatformEntry = {
  key: string;
  label: string;
  /** Whether the service streams to it through a connected account, without a stream key. */
  api: boolean;
  modalType: PlatformKind;
  isLogin: boolean;
  modalText?: string;
  articleLinkText?: string;
  articleLink?: string;
};

const article = (topic: string, of: string) => ({
  articleLinkText: `Learn How to Stream to ${topic}`,
  articleLink: `${HELP_URL}streaming/${of}`,
});

/** All platforms to which Studio can send, in the order of the dialog. */
export const PLATFORM_CATALOGUE: readonly PlatformEntry[] = [
  {
    key: 'youtube',
    label: 'YouTube',
    api: true,
    modalType: 'accounts',
    isLogin: true,
  },
  {
    key: 'facebook',
    label: 'Facebook',
    api: true,
    modalType: 'accountsWithDestinations',
    isLogin: true,
    ...article('Facebook groups', 'facebook-groups'),
  },
  {
    key: 'twitch',
    label: 'Twitch',
    api: true,
    modalType: 'accounts',
    isLogin: true,
  },
  {
    key: 'linkedin',
    label: 'LinkedIn',
    api: true,
    modalType: 'accountsWithDestinations',
    isLogin: true,
  },
  {
    key: 'instagram',
    label: 'Instagram',
    api: false,
    modalType: 'accountWithRTMP',
    isLogin: true,
    ...article('Instagram', 'instagram'),
  },
  {
    key: 'tiktok',
    label: 'TikTok',
    api: false,
    modalType: 'accountWithRTMP',
    isLogin: true,
    modalText: 'You have to have at least 1,000 followers to unlock TikTok live and special permissions to RTMP',
    ...article('TikTok', 'tiktok'),
  },
  {
    key: 'kick',
    label: 'Kick',
    api: true,
    modalType: 'accounts',
    isLogin: true,
  },
  {
    key: 'telegram',
    label: 'Telegram',
    api: true,
    modalType: 'accountsWithDestinations',
    isLogin: true,
  },
  {
    key: 'rtmp',
    label: 'Custom RTMP',
    api: false,
    modalType: 'custom',
    isLogin: false,
    ...article('Custom RTMP', 'custom-rtmp'),
  },
];

const API_PLATFORMS = PLATFORM_CATALOGUE.filter(({ api }) => api).map(({ key }) => key);

export const LOGIN_PLATFORMS = PLATFORM_CATALOGUE.filter(({ isLogin }) => isLogin).map(({ key }) => key);

export const isCataloguePlatform = (key: string): boolean => PLATFORM_CATALOGUE.some((entry) => entry.key === key);
export const platformLabel = (key: string): string =>
  PLATFORM_CATALOGUE.find((entry) => entry.key === key)?.label ?? key;

/** The service streams to these through a connected account, and also stores their selection. */
export const isApiPlatform = (key: string): boolean => API_PLATFORMS.includes(key);
