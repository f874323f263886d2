import type { Shared } from '../shared';

/** The page says whose settings apply: those of the account that it shows. */
export const registerStudioConfigHandlers = ({ bridge, settings }: Pick<Shared, 'bridge' | 'settings'>): void =>
  bridge.answer('studioConfig', 'setAccount', (accountId) => {
    settings.setAccount(accountId);
    return true as const;
  });
