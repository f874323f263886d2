import type { Shared } from '../shared';

/** The page tells the host which account it shows. The settings of that account then apply. */
export const registerStudioConfigHandlers = ({ bridge, settings }: Pick<Shared, 'bridge' | 'settings'>): void =>
  bridge.answer('studioConfig', 'setAccount', (accountId) => {
    settings.setAccount(accountId);
    return true as const;
  });
