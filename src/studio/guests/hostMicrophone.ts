import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch } from '../../store';
import type { StudioState } from '../runtime';
import { isHostMuted } from '../sound';
import { isProductionOpen, leadsProduction } from './state';

type Given = { store: Store<StudioState>; host: VarNeloBridge['production']; token: () => string };

/** Of several Studios one speaks. */
const isHost = (state: StudioState): boolean => isProductionOpen(state) && leadsProduction(state);

/** Guests see whether the host can be heard. Nobody waits for it, so a report that fails is not repeated. */
export const reportHostMicrophone = ({ store, host, token }: Given): (() => void) => {
  const report = () => {
    const state = store.getState();
    const productionId = isHost(state) && state.remoteProduction?.id;
    if (!productionId) return;
    host?.setHostMic?.({ token: token(), productionId, micMuted: isHostMuted(state.channels) }).catch(() => {});
  };
  report();
  return watch(
    store,
    (state) => (isHost(state) ? `${state.remoteProduction?.id} ${isHostMuted(state.channels)}` : ''),
    report,
  );
};
