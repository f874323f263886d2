import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch } from '../../store';
import { isBroadcasting, isContributing, type StudioState } from '../runtime';

const VERO_HEARTBEAT_MS = 1000;

type Given = {
  store: Store<StudioState>;
  app: VarNeloBridge['app'];
  /** Guests see and hear the show, also before it is on air. */
  hasReceivingGuests: (state: StudioState) => boolean;
};

/** While the Studio broadcasts, the host hears that the page is alive; while anything goes out, it works before others. */
export const tellHostOfBroadcast = ({ store, app, hasReceivingGuests }: Given): (() => void) => {
  let heartbeat: ReturnType<typeof setInterval> | undefined;
  const beat = () => app?.heartbeat?.();

  const follow = (isActive: boolean) => {
    clearInterval(heartbeat);
    if (!isActive) return;
    beat();
    heartbeat = setInterval(beat, VERO_HEARTBEAT_MS);
  };
  const setPriority = (isActive: boolean) => {
    app?.setBroadcastPriority?.(isActive).catch(() => {});
  };
  const isSending = (state: StudioState) => isBroadcasting(state) || isContributing(state) || hasReceivingGuests(state);
  const stops = [watch(store, isBroadcasting, follow), watch(store, isSending, setPriority)];
  return () => {
    for (const stop of stops) stop();
    clearInterval(heartbeat);
    if (isSending(store.getState())) setPriority(false);
  };
};
