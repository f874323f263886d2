import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch, watchFields } from '../../store';
import { isAtWork, isBroadcasting, isHoldingWebinar } from './broadcasting';
import { isContributing } from './contributorMode';
import type { StudioState } from './state';

/** Tells the host whether the Studio is at work: with every change, and when the operator comes back to the window. */
export const reportSession = (store: Store<StudioState>, updates: VarNeloBridge['updates'], page: EventTarget) => {
  const report = () => {
    const state = store.getState();
    const { isStartingVero, isRecordingLocal: isRecording } = state;
    // A failed broadcast that waits for the operator's decision may go on at any moment.
    const isVero =
      isBroadcasting(state) || isContributing(state) || isHoldingWebinar(state) || (isAtWork(state) && !isRecording);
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
    // A Studio that ends on air stops its broadcast after this, when nobody listens any more.
    updates?.reportSessionState?.({ isVero: false, isStartingVero: false, isRecording: false }).catch(() => {});
  };
};
