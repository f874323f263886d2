import { type Readable, watch } from '../../store';
import { isAtWork } from './broadcasting';
import type { StudioState } from './state';

/**
 * Keeps the displays on while the Studio is at work, even if nobody touches the computer. A dark display would hide the
 * speaker's text and a shared screen, and a locked one would keep the operator from TAKE.
 */
export const keepDisplaysOn = (
  store: Readable<StudioState>,
  { navigator, document }: Pick<Window, 'navigator' | 'document'>,
) => {
  let lock: Promise<WakeLockSentinel | undefined> | undefined;

  const letGo = () => {
    void lock?.then((held) => held?.release());
    lock = undefined;
  };
  const follow = () => {
    letGo();
    if (isAtWork(store.getState())) lock = navigator.wakeLock?.request('screen').catch(() => undefined);
  };
  // The browser releases the lock when the page is hidden.
  const followAgain = () => {
    if (document.visibilityState === 'visible') follow();
  };

  follow();
  const stop = watch(store, isAtWork, follow);
  document.addEventListener('visibilitychange', followAgain);
  return () => {
    stop();
    document.removeEventListener('visibilitychange', followAgain);
    letGo();
  };
};
