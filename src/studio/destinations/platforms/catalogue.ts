import { findPlatform, isDestinationPlatform, PLATFORM_KEYS } from '../../../../bridge/broadcast/platformTable';

/** The platforms to which Studio can send, in the order of the dialog. */
export const DESTINATION_PLATFORMS = PLATFORM_KEYS.filter(isDestinationPlatform);

/** The platforms at which an operator can connect an account. */
export const LOGIN_PLATFORMS: readonly string[] = DESTINATION_PLATFORMS.filter(
  (key) => findPlatform(key)?.sentBy !== 'server',
);

export const platformLabel = (key: string): string => (isDestinationPlatform(key) && findPlatform(key)?.name) || key;

/** The service streams to these through a connected account, and also stores their selection. */
export const isApiPlatform = (key: string): boolean => findPlatform(key)?.sentBy === 'account';
