import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch } from '../../store';
import type { StudioState } from '../runtime';
import { isHostMuted } from '../sound';
import { isProductionOpen } from './state';

type Given = { store: Store<StudioState>; host: VarNeloBridge['production']; token: () => string };

/** Guests see whether the host can be heard. Nobody waits for it, so a report that fails is not repeated. */
export const reportHostMicrophone = ({ store, host, token }: Given): (() => void) => {
  const report = () => {
    const state = store.getState();
    const productionId = isProductionOpen(state) && state.remoteProduction?.id;
    if (!productionId) return;
    host?.setHostMic?.({ token: token(), productionId, micMuted: isHostMuted(state.channels) }).catch(() => {});
  };
  report();
  return watch(
    store,
    (state) => (isProductionOpen(state) ? `${state.remoteProduction?.id} ${isHostMuted(state.channels)}` : ''),
    report,
  );
};
