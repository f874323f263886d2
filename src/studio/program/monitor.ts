import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { desktopOnlyReason } from '../../config/studioRuntime';
import { patch, type Store, watch } from '../../store';
import type { Notices, StudioState } from '../runtime';
import type { Bus } from './picture/bus';

/** What the monitor's stage shows without scaling. Watching never costs the encoding of a full-size picture. */
const FRAME = { width: 960, height: 540, fps: 30 };
const ENCODING = { type: 'image/jpeg', quality: 0.85 };

type Given = { store: Store<StudioState>; host: VarNeloBridge['app']; bus: Pick<Bus, 'encode'>; notices: Notices };

/** The monitor window follows `programMonitorOpen`, and gets the program for as long as it is open. */
export const createProgramMonitor = ({ store, host, bus, notices }: Given) => {
  let frames: { stop: () => void } | undefined;

  const send = (buffer: ArrayBuffer) =>
    host?.sendProgramMonitorFrame?.({
      buffer: new Uint8Array(buffer),
      byteLength: buffer.byteLength,
      raw: false,
      width: FRAME.width,
      height: FRAME.height,
    });

  const startFrames = () => {
    frames = bus.encode(FRAME, ENCODING, { onImage: send, onLost: startFrames });
  };

  const follow = (isOpen: boolean) => {
    frames?.stop();
    frames = undefined;
    if (!host?.openProgramMonitor) return;
    if (!isOpen) return void host.closeProgramMonitor?.();
    host.openProgramMonitor();
    startFrames();
  };

  follow(store.getState().programMonitorOpen);
  const stopFollowing = watch(store, (state) => state.programMonitorOpen, follow);
  const stopListening = host?.onProgramMonitorClosed?.(() => patch(store, { programMonitorOpen: false }));

  return {
    setProgramMonitorOpen: (isOpen: boolean) => {
      if (isOpen && !host?.openProgramMonitor)
        notices.showNoticeModal({
          title: 'Desktop monitor required',
          text: desktopOnlyReason('The separate Vero Monitor window'),
          acceptText: 'Got it',
        });
      // The host brings an open window forward.
      else if (isOpen && store.getState().programMonitorOpen) host?.openProgramMonitor?.();
      else patch(store, { programMonitorOpen: isOpen });
    },
    /** The window would go on showing the last picture of somebody who has signed out. */
    dispose: () => {
      stopListening?.();
      stopFollowing();
      if (frames) follow(false);
    },
  };
};
