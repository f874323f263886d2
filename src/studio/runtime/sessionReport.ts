import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watchFields } from '../../store';
import { isBroadcasting } from './broadcasting';
import type { StudioState } from './state';

/** Tells the host whether the Studio is at work: with every change, and when the operator comes back to the window. */
export const reportSession = (store: Store<StudioState>, updates: VarNeloBridge['updates'], page: EventTarget) => {
  const report = () => {
    const state = store.getState();
    const { isStartingVero, isRecordingLocal: isRecording } = state;
    updates?.reportSessionState?.({ isVero: isBroadcasting(state), isStartingVero, isRecording }).catch(() => {});
  };
  const stop = watchFields(store, ['isVero', 'isStartingVero', 'isRecordingLocal', 'recoveryBanner'], report);
  page.addEventListener('focus', report);
  report();
  return () => {
    stop();
    page.removeEventListener('focus', report);
  };
};
