import type { Program } from '../../program';
import { watchFields } from '../../runtime';
import type { StudioAccess } from '../studioAccess';
import { KEPT_FIELDS, showOnAir } from './showOnAir';

type Given = Pick<StudioAccess, 'store' | 'machine' | 'host'> & {
  userId: string;
  onAir: Program['onAir'];
  /** On air or coming back, and the operator has not asked for the end. */
  isWanted: () => boolean;
};

/** Tells the host what is on air, for the page that takes the place of this one should it die. */
export const rememberVero = ({ store, machine, host, userId, onAir, isWanted }: Given): (() => void) => {
  let isDue = false;
  let isRemembered = false;

  const tell = () => {
    if (!isDue) return;
    isDue = false;
    const state = store.getState();
    const isRunning = isWanted();
    const isKept = isRunning || state.isStartingVero || state.veroFailure !== null;
    if (isKept) host.rememberVero?.({ userId, show: showOnAir(state, onAir.getState(), isRunning) });
    else if (isRemembered) host.rememberVero?.(null);
    isRemembered = isKept;
  };
  // Not later: what has just been muted or hidden must not come back with the next page.
  const tellSoon = () => {
    isDue = true;
    queueMicrotask(tell);
  };
  const stops = [
    watchFields(store, [...KEPT_FIELDS, 'isVero', 'isStartingVero', 'recoveryBanner', 'noticeModal'], tellSoon),
    machine.subscribe(tellSoon),
    onAir.subscribe(tellSoon),
  ];
  tellSoon();

  return () => {
    for (const stop of stops) stop();
    isDue = true;
    tell();
  };
};
