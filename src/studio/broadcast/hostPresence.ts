import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import { isBroadcasting, isContributing, type StudioState } from '../runtime';

const VERO_HEARTBEAT_MS = 1000;

type Given = {
  store: Store<StudioState>;
  app: VarNeloBridge['app'];
  /** Guests see and hear the show, also before it is on air. */
  hasReceivingGuests: (state: StudioState) => boolean;
};

/**
 * Sends the host a heartbeat while a broadcast or a stream depends on this page, and asks for a higher priority while
 * anything goes out or is recorded.
 */
export const tellHostOfBroadcast = ({ store, app, hasReceivingGuests }: Given) => {
  let heartbeat: ReturnType<typeof setInterval> | undefined;
  let isStreaming = false;
  let told = { isNeeded: false, isSending: false };
  const beat = () => app?.heartbeat?.();

  const tell = ({ isNeeded, isSending }: typeof told) => {
    const before = told;
    told = { isNeeded, isSending };
    if (isNeeded !== before.isNeeded) {
      clearInterval(heartbeat);
      if (isNeeded) {
        beat();
        heartbeat = setInterval(beat, VERO_HEARTBEAT_MS);
      }
    }
    if (isSending !== before.isSending) app?.setBroadcastPriority?.(isSending).catch(() => {});
  };
  const follow = () => {
    const state = store.getState();
    const isNeeded = isStreaming || isBroadcasting(state);
    const hasAudience = isContributing(state) || hasReceivingGuests(state) || state.isRecordingLocal;
    tell({ isNeeded, isSending: isNeeded || hasAudience });
  };
  const stop = store.subscribe(follow);

  return {
    /** Whether FFmpeg is sending this page's picture. */
    setStreaming: (isNow: boolean) => {
      isStreaming = isNow;
      follow();
    },
    dispose: () => {
      stop();
      tell({ isNeeded: false, isSending: false });
    },
  };
};
