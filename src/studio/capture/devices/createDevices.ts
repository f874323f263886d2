import {
  loadPreferredAudioInterfaceId,
  loadSelectedCameraId,
  loadSelectedMicrophoneId,
  loadSelectedSpeakerId,
  patch,
  type Store,
  type StudioState,
  saveFirstRunSetupDone,
  savePreferredAudioInterfaceId,
  saveSelectedCameraId,
  saveSelectedMicrophoneId,
  saveSelectedSpeakerId,
} from '../../runtime';
import { type DeviceLists, listMediaDevices, scannedFields } from './deviceLists';

/** One plug announces its camera, its microphone and its speaker one after the other. */
const CHANGES_QUIET_MS = 300;

const preferredDevices = () => ({
  camera: loadSelectedCameraId(),
  microphone: loadSelectedMicrophoneId(),
  audioInterface: loadPreferredAudioInterfaceId(),
  speaker: loadSelectedSpeakerId(),
});

type Given = { store: Store<StudioState>; navigator: Navigator; addLog: (line: string) => void };

/** Keeps the lists of cameras, microphones and outputs in the state, and which of them are chosen. */
export const createDevices = ({ store, navigator: { mediaDevices, permissions }, addLog }: Given) => {
  const ending = new AbortController();
  const { signal } = ending;
  const listeners = new Set<(lists: DeviceLists) => void>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const refreshDevices = async (): Promise<void> => {
    const lists = await mediaDevices.enumerateDevices().then(listMediaDevices, () => undefined);
    if (signal.aborted) return;
    if (!lists) return addLog('[devices] failed to scan media devices');
    patch(store, scannedFields(store.getState(), lists, preferredDevices()));
    for (const listener of [...listeners]) listener(lists);
    const { cameras, microphones, speakers } = lists;
    addLog(`[devices] found ${cameras.length} cameras, ${microphones.length} microphones, ${speakers.length} outputs`);
  };
  const refreshLater = () => {
    clearTimeout(timer);
    timer = setTimeout(refreshDevices, CHANGES_QUIET_MS);
  };

  /** Who skips the setup gets the system's own defaults. */
  const completeFirstRunSetup = (keep = true) => {
    const state = store.getState();
    saveSelectedCameraId(keep ? state.selectedCameraId : '');
    saveSelectedMicrophoneId(keep ? state.selectedMicrophoneId : '');
    savePreferredAudioInterfaceId(keep ? state.selectedAudioInterfaceId : '');
    saveSelectedSpeakerId(keep ? state.selectedSpeakerId : '');
    saveFirstRunSetupDone(true);
    patch(store, { deviceSetupOpen: false });
  };

  mediaDevices.addEventListener('devicechange', refreshLater, { signal });
  // Devices that are allowed again are listed again, but no change of devices says so.
  for (const name of ['camera', 'microphone'] as const)
    permissions.query({ name }).then(
      (permission) => permission.addEventListener('change', refreshLater, { signal }),
      () => {},
    );
  void refreshDevices();

  return {
    refreshDevices,
    /** After every scan, when the state holds its lists. */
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
      clearTimeout(timer);
    },
  };
};
export type Devices = ReturnType<typeof createDevices>;
