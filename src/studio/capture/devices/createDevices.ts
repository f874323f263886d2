import type { NamedDevice } from '../../../../bridge/devices/devices';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import {
  loadChosenSpeaker,
  loadSelectedCameraId,
  NO_DEVICE,
  patch,
  type Store,
  type StudioState,
  saveChosenMicrophone,
  saveChosenSpeaker,
  saveFirstRunSetupDone,
  saveMonitoringEnabled,
  saveSelectedCameraId,
} from '../../runtime';
import { type DeviceLists, findChosen, findNamed, listMediaDevices, scannedFields } from './deviceLists';

/** Plugging in one device can add a camera, a microphone and a speaker one after the other. */
const CHANGES_QUIET_MS = 300;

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

  const adopt = (lists: DeviceLists) => {
    const speaker = loadChosenSpeaker();
    const preferred = {
      camera: loadSelectedCameraId(),
      speaker: findChosen(lists.speakers, speaker)?.deviceId ?? speaker.deviceId,
    };
    patch(store, scannedFields(store.getState(), lists, preferred));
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

  /** Each choice has been saved at once. What nobody has chosen follows the system's defaults. */
  const completeFirstRunSetup = (isRemembered = true) => {
    if (!isRemembered) {
      saveSelectedCameraId('');
      saveChosenMicrophone(NO_DEVICE);
      saveChosenSpeaker(NO_DEVICE);
      saveMonitoringEnabled(false);
    }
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
