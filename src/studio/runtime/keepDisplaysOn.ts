import { type Readable, watch } from '../../store';
import { isAtWork } from './broadcasting';
import type { StudioState } from './state';

/**
 * A dark display takes the speaker's text and a shared screen along, and a locked one keeps the operator from TAKE. So
 * displays stay on while the Studio is at work, also when nobody touches the computer.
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
  // The browser takes the lock away from a page that is hidden.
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
