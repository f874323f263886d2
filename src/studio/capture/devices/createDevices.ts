import type { NamedDevice } from '../../../../bridge/devices/devices';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import {
  type ChosenDevice,
  loadChosenCamera,
  loadChosenMicrophone,
  loadChosenSpeaker,
  loadTwinNames,
  NO_DEVICE,
  patch,
  type Store,
  type StudioState,
  saveChosenCamera,
  saveChosenMicrophone,
  saveChosenSpeaker,
  saveFirstRunSetupDone,
  saveMonitoringEnabled,
  saveTwinNames,
  watch,
} from '../../runtime';
import type { DeviceEntry } from '../state';
import {
  chosenDevice,
  type DeviceLists,
  findNamed,
  isListed,
  type ListedDevice,
  listMediaDevices,
  scannedFields,
  withHeadphones,
  withPorts,
} from './deviceLists';
import { findChosen, rememberDevice } from './knownDevices';
import { isOutputInUse } from './outputInUse';

/** Plugging in one device can add a camera, a microphone and a speaker one after the other. */
const CHANGES_QUIET_MS = 300;

type Given = {
  store: Store<StudioState>;
  navigator: Navigator;
  host: VarNeloBridge['devices'];
  /** The page before this one died during a show. */
  isTakingOver?: boolean;
  addLog: (line: string) => void;
};

/** Keeps the lists of cameras, microphones and outputs in the state, and the operator's choice of each. */
export const createDevices = ({
  store,
  navigator: { mediaDevices, permissions },
  host,
  isTakingOver,
  addLog,
}: Given) => {
  const ending = new AbortController();
  const { signal } = ending;
  const listeners = new Set<(lists: DeviceLists) => void>();
  const pullListeners = new Set<(deviceIds: string[]) => void>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The latest scan. Only its result counts. */
  let latest: Promise<unknown> = Promise.resolve();
  let twinNames = loadTwinNames();
  let usedSpeaker = NO_DEVICE;
  let known: { devices: ListedDevice[]; defaults: NamedDevice[] | null } = { devices: [], defaults: null };

  /** Notes under which id and in which port a chosen device is now. */
  const followChoice = (devices: readonly DeviceEntry[], chosen: ChosenDevice, save: (now: ChosenDevice) => void) => {
    const device = findChosen(devices, chosen);
    if (!device) return chosen.deviceId;
    const now = rememberDevice(device, chosen);
    if (now !== chosen) save(now);
    return now.deviceId;
  };

  const noteTwins = (lists: DeviceLists) => {
    const twins = Object.values(lists).flatMap((devices) => devices.filter(({ hasTwin }) => hasTwin));
    const names = [...new Set([...twinNames, ...twins.map(({ label }) => label)])];
    if (names.length === twinNames.length) return;
    twinNames = names;
    saveTwinNames(names);
  };

  const adopt = () => {
    const lists = listMediaDevices(known.devices, known.defaults, twinNames);
    noteTwins(lists);
    const { chosenMicrophone, speakers, selectedSpeakerId } = store.getState();
    usedSpeaker = chosenDevice(speakers, selectedSpeakerId, usedSpeaker);
    const preferred = {
      usedSpeaker,
      camera: followChoice(lists.cameras, loadChosenCamera(), saveChosenCamera),
      speaker: followChoice(lists.speakers, loadChosenSpeaker(), saveChosenSpeaker),
    };
    patch(store, scannedFields(store.getState(), lists, preferred, isTakingOver));
    const now = store.getState().chosenMicrophone;
    // A choice that is not to be remembered applies until the Studio closes.
    if (now !== chosenMicrophone && loadChosenMicrophone().deviceId) saveChosenMicrophone(now);
    for (const listener of [...listeners]) listener(lists);
  };

  /** Resolves when the lists are up to date. If another scan begins meanwhile, this waits for that one. */
  const refreshDevices = async (): Promise<void> => {
    const scan = Promise.all([
      mediaDevices.enumerateDevices().catch(() => undefined),
      host?.defaultSoundDevices?.().catch(() => null),
      host?.pluggedDevices?.().catch(() => []),
      host?.headphones?.().catch(() => []),
    ]);
    latest = scan;
    const [devices, defaults = null, plugged = [], headphones = []] = await scan;
    let awaited: Promise<unknown> = scan;
    while (awaited !== latest) {
      awaited = latest;
      await awaited;
    }
    if (latest !== scan || signal.aborted) return;
    if (!devices) return addLog('[devices] failed to scan media devices');
    known = { devices: withHeadphones(withPorts(devices, plugged), headphones), defaults };
    adopt();
    const { cameras, microphones, speakers } = store.getState();
    addLog(`[devices] found ${cameras.length} cameras, ${microphones.length} microphones, ${speakers.length} outputs`);
  };

  /** The host reports unplugged devices before the browser does. */
  const notePulled = (pulled: readonly NamedDevice[]) => {
    // Cancels a running scan, which may still list them.
    latest = Promise.resolve();
    const gone = pulled.flatMap((device) => findNamed(known.devices, device) ?? []);
    known = { ...known, devices: known.devices.filter((device) => !gone.includes(device)) };
    for (const listener of [...pullListeners]) listener(gone.map(({ deviceId }) => deviceId));
    adopt();
  };
  const refreshLater = () => {
    clearTimeout(timer);
    timer = setTimeout(refreshDevices, CHANGES_QUIET_MS);
  };

  /** Each choice has been saved at once. What nobody has chosen follows the system's defaults. */
  const completeFirstRunSetup = (isRemembered = true) => {
    if (!isRemembered) {
      saveChosenCamera(NO_DEVICE);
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
  /** Studio waits for an unplugged output only while the operator has something to hear. */
  const stopFollowingUse = watch(store, isOutputInUse, (isInUse) => {
    const { speakers, selectedSpeakerId } = store.getState();
    if (!isInUse && !isListed(speakers, selectedSpeakerId)) void refreshDevices();
  });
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
        saveChosenCamera(chosenDevice(store.getState().cameras, selectedCameraId));
        patch(store, { selectedCameraId });
      },
      setDeviceSetupOpen: (deviceSetupOpen: boolean) => patch(store, { deviceSetupOpen }),
      completeFirstRunSetup,
    },
    dispose: () => {
      ending.abort();
      for (const stop of stopHearingHost) stop?.();
      stopFollowingUse();
      clearTimeout(timer);
    },
  };
};
export type Devices = ReturnType<typeof createDevices>;
