import type { Shared } from '../host/shared';
import { createSessionState } from '../host/system/sessionState';

/**
 * The browser asks before a tab closes or loads again, but only while that would end something: a broadcast, or what
 * guests and the audience of a webinar are sent.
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
