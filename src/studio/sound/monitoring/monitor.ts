import { chosenDevice, isOutputInUse } from '../../capture';
import { patch, type Store, type StudioState, saveChosenSpeaker, saveMonitoringEnabled, watch } from '../../runtime';
import type { BusTap, MasterMix } from '../graph/masterMix';
import { MONITOR_BUS } from '../graph/mixerEngine';
import { createOutputMonitoringController, MONITORING_OFF } from './outputMonitoring';

const GONE = 'gone';

/** The operator's output, or `GONE` if it is not there; `null` while they have nothing to hear. */
const wantedSink = (state: StudioState) => {
  const { devicesReady, selectedSpeakerId, speakers } = state;
  if (!isOutputInUse(state) || !devicesReady) return null;
  return speakers.some(({ deviceId }) => deviceId === selectedSpeakerId) ? selectedSpeakerId : GONE;
};

type Given = { store: Store<StudioState>; mix: Pick<MasterMix, 'tapBus'>; addLog: (line: string) => void };

/**
 * Plays the monitor bus on the operator's output. It follows the state, and keeps the graph while it plays. With "Monitor"
 * off, only clips feed that bus (`planBroadcastRoutes`), and the state says "off", unless the output is unplugged. So the
 * key changes no output, and a film goes on without a gap.
 */
export const createMonitor = ({ store, mix, addLog }: Given) => {
  let tap: BusTap | null = null;
  let output = MONITORING_OFF;
  const tellState = () => {
    const { monitoringEnabled, outputMonitoring: told } = store.getState();
    // A computer without any output has lost none.
    const isUnplugged = output.errorCode === 'sink-gone' && output.requestedSinkId !== '';
    const outputMonitoring = monitoringEnabled || isUnplugged ? output : MONITORING_OFF;
    if (outputMonitoring === told) return;
    patch(store, { outputMonitoring });
    if (outputMonitoring.phase !== 'error') return;
    addLog(
      `[audio:monitoring] output routing failed (${outputMonitoring.errorCode}); choose another device or turn Monitoring off.`,
    );
  };
  const controller = createOutputMonitoringController(
    () => new Audio(),
    (snapshot) => {
      output = snapshot;
      tellState();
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
    if (sink !== GONE && isWorthIt(output)) applyOutputMonitoringSelection(sink);
  };
  const retryFailed = () => retry(({ phase }) => phase === 'error');

  const stops = [
    watch(store, wantedSink, applyOutputMonitoringSelection),
    watch(
      store,
      ({ monitoringEnabled }) => monitoringEnabled,
      () => {
        retryFailed();
        tellState();
      },
    ),
  ];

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
      for (const stop of stops) stop();
      applyOutputMonitoringSelection(null);
    },
  };
};
