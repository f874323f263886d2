import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch } from '../../store';
import { isBroadcasting, type StudioState } from '../runtime';

const VERO_HEARTBEAT_MS = 1000;

/** While the Studio broadcasts, the host works before other programs and hears that the page is alive. */
export const tellHostOfBroadcast = (store: Store<StudioState>, app: VarNeloBridge['app']): (() => void) => {
  let heartbeat: ReturnType<typeof setInterval> | undefined;
  const beat = () => app?.heartbeat?.();

  const follow = (isActive: boolean) => {
    clearInterval(heartbeat);
    app?.setBroadcastPriority?.(isActive).catch(() => {});
    if (!isActive) return;
    beat();
    heartbeat = setInterval(beat, VERO_HEARTBEAT_MS);
  };
  return watch(store, isBroadcasting, follow);
};
