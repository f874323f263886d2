import type { Shared } from '../host/shared';
import { createSessionState } from '../host/system/sessionState';

/**
 * Makes the browser ask before a tab closes or reloads, but only while that would end something: a broadcast, or the
 * picture and sound for guests or a webinar's audience.
 */
export const askBeforeLeaving = ({ bridge }: Pick<Shared, 'bridge'>): void => {
  const { isBusy } = createSessionState({ bridge });
  let isSending = false;
  bridge.answer('app', 'setBroadcastPriority', ({ active }) => {
    isSending = active;
    return { ok: true as const };
  });
  window.addEventListener('beforeunload', (event) => {
    if (isBusy() || isSending) event.preventDefault();
  });
};
