import { DestinationsMonitor, ReadyCheck } from '../../broadcast';
import { isBroadcasting, useStudioRuntime } from '../../runtime';
import { useStudioUi } from './workspaceUi';

export const ReadyCheckSurface = () => {
  const { store, actions } = useStudioRuntime();
  const { closeSurface } = useStudioUi();
  const goVero = () => {
    closeSurface();
    if (!isBroadcasting(store.getState())) void actions.toggleVero();
  };
  return <ReadyCheck onBack={closeSurface} onGoVero={goVero} />;
};

export const DestinationsMonitorSurface = () => <DestinationsMonitor onEndAllStreams={useStudioUi().requestEndVero} />;
