/*
 * Fits the ready check and the destinations monitor with the actions that start, change and end a
 * broadcast.
 */
import { DestinationsMonitor, ReadyCheck, useBroadcast } from '../../broadcast';
import { isBroadcasting, useStudioStore } from '../../runtime';
import { useStudioUi } from '../../selection';
import { ShowTime } from '../rundown/ShowTime';

export const ReadyCheckSurface = () => {
  const store = useStudioStore();
  const actions = useBroadcast().actions;
  const { closeSurface } = useStudioUi();
  const goVero = () => {
    // The store is read at the click, not at the last render, so a broadcast that has begun while
    // the check was open is not toggled again.
    closeSurface();
    if (!isBroadcasting(store.getState())) void actions.toggleVero();
  };
  return <ReadyCheck onBack={closeSurface} onGoVero={goVero} />;
};

export const DestinationsMonitorSurface = () => (
  <DestinationsMonitor
    time={<ShowTime />}
    onApplyChanges={useBroadcast().actions.applyVeroDestinationChanges}
    onEndAllStreams={useStudioUi().requestEndVero}
  />
);
