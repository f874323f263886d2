import {
  patch,
  type Store,
  type StudioState,
  saveMonitoringEnabled,
  saveSelectedSpeakerId,
  watch,
} from '../../runtime';
import type { BusTap, MasterMix } from '../graph/masterMix';
import { MONITOR_BUS } from '../graph/mixerEngine';
import { createOutputMonitoringController } from './outputMonitoring';

/** The output that the operator wants to hear on; none while monitoring is off. */
const wantedSink = ({ monitoringEnabled, selectedSpeakerId }: StudioState) =>
  monitoringEnabled ? selectedSpeakerId || 'default' : null;

type Given = { store: Store<StudioState>; mix: Pick<MasterMix, 'tapBus'>; addLog: (line: string) => void };

/** What the operator hears. It follows the state, and holds the graph for as long as it is on. */
export const createMonitor = ({ store, mix, addLog }: Given) => {
  let tap: BusTap | null = null;
  const controller = createOutputMonitoringController(new Audio(), (outputMonitoring) => {
    patch(store, { outputMonitoring });
    if (outputMonitoring.phase !== 'error') return;
    addLog(
      `[audio:monitoring] output routing failed (${outputMonitoring.errorCode}); choose another device or turn Monitoring off.`,
    );
  });

  const applyOutputMonitoringSelection = (sink: string | null) => {
    if (sink) {
      tap ??= mix.tapBus(MONITOR_BUS, 'local-output-monitoring:select');
      if (tap) void controller.selectSink(sink, new MediaStream([tap.track]));
      return;
    }
    controller.disable();
    tap?.dispose();
    tap = null;
  };

  const retry = (isWorthIt: (snapshot: StudioState['outputMonitoring']) => boolean) => {
    if (isWorthIt(store.getState().outputMonitoring)) applyOutputMonitoringSelection(wantedSink(store.getState()));
  };

  const stopWatching = watch(store, wantedSink, applyOutputMonitoringSelection);
  if (store.getState().monitoringEnabled) applyOutputMonitoringSelection(wantedSink(store.getState()));

  return {
    /** A browser may refuse to play until somebody has touched the page. */
    retryAfterGesture: () => retry(({ errorCode }) => errorCode === 'play-failed'),
    actions: {
      setMonitoringEnabled: (monitoringEnabled: boolean) => {
        saveMonitoringEnabled(monitoringEnabled);
        patch(store, { monitoringEnabled });
      },
      /** Choosing an output switches monitoring on; choosing "Off", which is no output, switches it off. */
      setSelectedSpeakerId: (selectedSpeakerId: string) => {
        const monitoringEnabled = selectedSpeakerId !== '';
        saveMonitoringEnabled(monitoringEnabled);
        if (!monitoringEnabled) return patch(store, { monitoringEnabled });
        saveSelectedSpeakerId(selectedSpeakerId);
        patch(store, { selectedSpeakerId, monitoringEnabled });
        retry(({ phase }) => phase === 'error');
      },
    },
    dispose: () => {
      stopWatching();
      applyOutputMonitoringSelection(null);
    },
  };
};
