import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch, watchFields } from '../../store';
import { hasAudience, isAtWork, isHoldingWebinar } from './broadcasting';
import { isContributing } from './contributorMode';
import type { StudioState } from './state';

/** Tells the host whether the Studio is at work: at every change, and when the window gets the focus. */
export const reportSession = (store: Store<StudioState>, updates: VarNeloBridge['updates'], page: EventTarget) => {
  const report = () => {
    const state = store.getState();
    const { isStartingVero, isRecordingLocal: isRecording } = state;
    // A failed broadcast that waits for the operator's decision may resume at any moment.
    const isVero = hasAudience(state) || (isAtWork(state) && !isRecording);
    updates?.reportSessionState?.({ isVero, isStartingVero, isRecording }).catch(() => {});
  };
  const stops = [
    watchFields(store, ['isVero', 'isStartingVero', 'isRecordingLocal', 'recoveryBanner', 'veroFailure'], report),
    watch(store, isContributing, report),
    watch(store, isHoldingWebinar, report),
  ];
  page.addEventListener('focus', report);
  report();
  return () => {
    for (const stop of stops) stop();
    page.removeEventListener('focus', report);
    // The Studio may end on air. Its broadcast stops after this, when nothing reports any more.
    updates?.reportSessionState?.({ isVero: false, isStartingVero: false, isRecording: false }).catch(() => {});
  };
};
