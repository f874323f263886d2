import { chosenDevice } from '../../capture';
import { patch, type Store, type StudioState, saveChosenSpeaker, saveMonitoringEnabled, watch } from '../../runtime';
import type { BusTap, MasterMix } from '../graph/masterMix';
import { MONITOR_BUS } from '../graph/mixerEngine';
import { createOutputMonitoringController } from './outputMonitoring';

const GONE = 'gone';

/** The operator's output, or `GONE` if it is not there; `null` while monitoring is off. */
const wantedSink = ({ monitoringEnabled, devicesReady, selectedSpeakerId, speakers }: StudioState) => {
  if (!monitoringEnabled || !devicesReady) return null;
  return speakers.some(({ deviceId }) => deviceId === selectedSpeakerId) ? selectedSpeakerId : GONE;
};

type Given = { store: Store<StudioState>; mix: Pick<MasterMix, 'tapBus'>; addLog: (line: string) => void };

/** Plays the monitor bus on the operator's output. It follows the state, and keeps the graph while it is on. */
export const createMonitor = ({ store, mix, addLog }: Given) => {
  let tap: BusTap | null = null;
  const controller = createOutputMonitoringController(
    () => new Audio(),
    (outputMonitoring) => {
      patch(store, { outputMonitoring });
      if (outputMonitoring.phase !== 'error') return;
      addLog(
        `[audio:monitoring] output routing failed (${outputMonitoring.errorCode}); choose another device or turn Monitoring off.`,
      );
    },
  );

  const applyOutputMonitoringSelection = (sink: string | null) => {
    if (sink === GONE) return controller.loseSink(store.getState().selectedSpeakerId);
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
    const sink = wantedSink(store.getState());
    if (sink !== GONE && isWorthIt(store.getState().outputMonitoring)) applyOutputMonitoringSelection(sink);
  };
  const retryFailed = () => retry(({ phase }) => phase === 'error');

  const stopWatching = watch(store, wantedSink, applyOutputMonitoringSelection);

  return {
    /**
     * The browser reports when its output has failed, but not when it works again. A new list of devices is a sign of
     * that.
     */
    retryFailed,
    /** A browser may refuse to play until the page was clicked. */
    retryAfterGesture: () => retry(({ errorCode }) => errorCode === 'play-failed'),
    actions: {
      setMonitoringEnabled: (monitoringEnabled: boolean) => {
        saveMonitoringEnabled(monitoringEnabled);
        patch(store, { monitoringEnabled });
      },
      /** Choosing an output switches monitoring on. An empty id stands for "Off", and switches it off. */
      setSelectedSpeakerId: (selectedSpeakerId: string) => {
        const monitoringEnabled = selectedSpeakerId !== '';
        saveMonitoringEnabled(monitoringEnabled);
        if (!monitoringEnabled) return patch(store, { monitoringEnabled });
        saveChosenSpeaker(chosenDevice(store.getState().speakers, selectedSpeakerId));
        patch(store, { selectedSpeakerId, monitoringEnabled });
        retryFailed();
      },
    },
    dispose: () => {
      stopWatching();
      applyOutputMonitoringSelection(null);
    },
  };
};
