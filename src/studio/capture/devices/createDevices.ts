import type { NamedDevice } from '../../../../bridge/devices/devices';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import {
  loadSelectedCameraId,
  loadSelectedMicrophoneId,
  loadSelectedSpeakerId,
  patch,
  type Store,
  type StudioState,
  saveFirstRunSetupDone,
  saveSelectedCameraId,
  saveSelectedMicrophoneId,
  saveSelectedSpeakerId,
} from '../../runtime';
import { type DeviceLists, findNamed, listMediaDevices, newIdOfOutput, scannedFields } from './deviceLists';

/** Plugging in one device can add a camera, a microphone and a speaker one after the other. */
const CHANGES_QUIET_MS = 300;

const preferredDevices = () => ({
  camera: loadSelectedCameraId(),
  microphone: loadSelectedMicrophoneId(),
  speaker: loadSelectedSpeakerId(),
});

type Given = {
  store: Store<StudioState>;
  navigator: Navigator;
  host: VarNeloBridge['devices'];
  addLog: (line: string) => void;
};

/** Keeps the lists of cameras, microphones and outputs in the state, and the operator's choice of each. */
export const createDevices = ({ store, navigator: { mediaDevices, permissions }, host, addLog }: Given) => {
  const ending = new AbortController();
  const { signal } = ending;
  const listeners = new Set<(lists: DeviceLists) => void>();
  const pullListeners = new Set<(deviceIds: string[]) => void>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let latest = 0;
  let known: { devices: MediaDeviceInfo[]; defaults: NamedDevice[] | null } = { devices: [], defaults: null };

  /** The last known name of each output, by id. */
  const outputNames = new Map<string, string>();

  const followOutput = ({ speakers }: DeviceLists) => {
    const deviceId = loadSelectedSpeakerId();
    const label = outputNames.get(deviceId);
    const newId = label && newIdOfOutput(speakers, { deviceId, label });
    if (newId) saveSelectedSpeakerId(newId);
    for (const speaker of speakers) outputNames.set(speaker.deviceId, speaker.label);
  };

  const adopt = (lists: DeviceLists) => {
    followOutput(lists);
    patch(store, scannedFields(store.getState(), lists, preferredDevices()));
    for (const listener of [...listeners]) listener(lists);
  };

  const refreshDevices = async (): Promise<void> => {
    latest += 1;
    const mine = latest;
    const isLate = () => mine !== latest || signal.aborted;
    const answer = host?.defaultSoundDevices?.().catch(() => null) ?? null;
    const devices = await mediaDevices.enumerateDevices().catch(() => undefined);
    const defaults = await answer;
    if (isLate()) return;
    if (!devices) return addLog('[devices] failed to scan media devices');
    known = { devices, defaults };
    adopt(listMediaDevices(devices, defaults));
    const { cameras, microphones, speakers } = store.getState();
    addLog(`[devices] found ${cameras.length} cameras, ${microphones.length} microphones, ${speakers.length} outputs`);
  };

  /** The host reports unplugged devices before the browser does. */
  const notePulled = (pulled: readonly NamedDevice[]) => {
    // Cancels a running scan, which may still list them.
    latest += 1;
    const gone = pulled.flatMap((device) => findNamed(known.devices, device) ?? []);
    known = { ...known, devices: known.devices.filter((device) => !gone.includes(device)) };
    for (const listener of [...pullListeners]) listener(gone.map(({ deviceId }) => deviceId));
    adopt(listMediaDevices(known.devices, known.defaults));
  };
  const refreshLater = () => {
    clearTimeout(timer);
    timer = setTimeout(refreshDevices, CHANGES_QUIET_MS);
  };

  /** Skipping the setup keeps the system's defaults. */
  const completeFirstRunSetup = (keep = true) => {
    const state = store.getState();
    saveSelectedCameraId(keep ? state.selectedCameraId : '');
    saveSelectedMicrophoneId(keep ? state.selectedMicrophoneId : '');
    // Without monitoring nobody has chosen the output: it is just the current default.
    if (state.monitoringEnabled || !keep) saveSelectedSpeakerId(keep ? state.selectedSpeakerId : '');
    saveFirstRunSetupDone(true);
    patch(store, { deviceSetupOpen: false });
  };

  mediaDevices.addEventListener('devicechange', refreshLater, { signal });
  // When the operator allows devices again, browsers report no change of devices.
  for (const name of ['camera', 'microphone'] as const)
    permissions.query({ name }).then(
      (permission) => permission.addEventListener('change', refreshLater, { signal }),
      () => {},
    );
  const stopHearingHost = [host?.onSoundDevicesPulled?.(notePulled), host?.onSoundDevicesChanged?.(refreshDevices)];
  void refreshDevices();

  return {
    refreshDevices,
    /** Called when sound devices are unplugged. The sound server has already moved their streams to other devices. */
    onPulled: (listener: (deviceIds: string[]) => void): (() => void) => {
      pullListeners.add(listener);
      return () => pullListeners.delete(listener);
    },
    /** Called after each scan, when the state has the new lists. */
    onScanned: (listener: (lists: DeviceLists) => void): (() => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    actions: {
      refreshDevices,
      setSelectedCameraId: (selectedCameraId: string) => {
        saveSelectedCameraId(selectedCameraId);
        patch(store, { selectedCameraId });
      },
      setDeviceSetupOpen: (deviceSetupOpen: boolean) => patch(store, { deviceSetupOpen }),
      completeFirstRunSetup,
    },
    dispose: () => {
      ending.abort();
      for (const stop of stopHearingHost) stop?.();
      clearTimeout(timer);
    },
  };
};
export type Devices = ReturnType<typeof createDevices>;
