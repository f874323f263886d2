import type { NamedDevice } from '../../../../bridge/devices/devices';
import { type ChosenDevice, isAtWork, type StudioState } from '../../runtime';
import type { DeviceEntry } from '../state';

export type DeviceLists = Pick<StudioState, 'cameras' | 'microphones' | 'speakers'>;
type ListedDevice = Pick<MediaDeviceInfo, 'deviceId' | 'label' | 'kind' | 'groupId'>;

/** The ids under which browsers list a device a second time. */
const isAlias = ({ deviceId }: Pick<DeviceEntry, 'deviceId'>): boolean =>
  ['', 'default', 'communications'].includes(deviceId);

const dedupeMediaDevices = (devices: readonly DeviceEntry[]): DeviceEntry[] => {
  const once = devices.filter(
    ({ deviceId }, index) => !deviceId || devices.findIndex((other) => other.deviceId === deviceId) === index,
  );
  const realGroups = new Set(once.filter((device) => !isAlias(device)).map(({ groupId }) => groupId));
  return once.filter((device) => !(isAlias(device) && device.groupId && realGroups.has(device.groupId)));
};

/** Finds the device that the sound server names. Both list devices of the same name in the same order. */
export const findNamed = <Device extends Pick<ListedDevice, 'deviceId' | 'label' | 'kind'>>(
  devices: readonly Device[],
  { kind, label, place }: NamedDevice,
): Device | undefined =>
  devices.filter((device) => device.kind === kind && !isAlias(device) && device.label === label)[place];

/**
 * A browser names its entry for the system's default after the device that it stands for: "Default - HD Webcam". The
 * group may hold more devices, such as the other sockets of a sound card.
 */
const findDefault = (devices: readonly DeviceEntry[]): DeviceEntry | undefined => {
  const entry = devices.find(({ deviceId }) => deviceId === 'default');
  return devices.find(
    (device) => entry && !isAlias(device) && device.groupId === entry.groupId && entry.label.endsWith(device.label),
  );
};

/**
 * Browsers list the system's default as one more device, which may stand for another one at any time. The device
 * itself comes first instead.
 */
const withDefaultFirst = (devices: readonly DeviceEntry[], defaultId: string | undefined): DeviceEntry[] => {
  const standard = devices.find(({ deviceId }) => deviceId === defaultId);
  if (!standard) return [...devices];
  return [standard, ...devices.filter((device) => device !== standard && !isAlias(device))];
};

export const listMediaDevices = (
  devices: readonly ListedDevice[],
  defaults: readonly NamedDevice[] | null = null,
): DeviceLists => {
  const listOf = (listed: MediaDeviceKind, unnamed: string) => {
    const standard = defaults?.find(({ kind }) => kind === listed);
    const entries = devices
      .filter(({ kind }) => kind === listed)
      .map(({ deviceId, label, kind, groupId }, index) => ({
        deviceId,
        label: label.trim() || `${unnamed} ${index + 1}`,
        kind,
        groupId,
      }));
    const first = defaults ? standard && findNamed(devices, standard) : findDefault(entries);
    return withDefaultFirst(dedupeMediaDevices(entries), first?.deviceId);
  };
  return {
    cameras: listOf('videoinput', 'Camera'),
    microphones: listOf('audioinput', 'Microphone'),
    speakers: listOf('audiooutput', 'Audio Output'),
  };
};

export const isListed = (devices: readonly DeviceEntry[], deviceId: string): boolean =>
  deviceId !== '' && devices.some((device) => device.deviceId === deviceId);

/** While no device is attached, the choice is kept until it returns. */
export const pickDeviceId = (devices: readonly DeviceEntry[], current: string, preferred: string): string => {
  const [first] = devices;
  if (!first) return preferred || current;
  return [preferred, current].find((id) => isListed(devices, id)) ?? first.deviceId;
};

/** What is remembered of a device that the operator chooses. */
export const chosenDevice = (devices: readonly DeviceEntry[], deviceId: string): ChosenDevice => {
  const label = devices.find((device) => device.deviceId === deviceId)?.label ?? '';
  const hasTwin = devices.some((device) => device.deviceId !== deviceId && device.label === label);
  return { deviceId, label: hasTwin ? '' : label };
};

export const findChosen = (
  devices: readonly DeviceEntry[],
  { deviceId, label }: ChosenDevice,
): DeviceEntry | undefined => {
  if (isListed(devices, deviceId)) return devices.find((device) => device.deviceId === deviceId);
  const [named, second] = devices.filter((device) => label && !isAlias(device) && device.label === label);
  return second ? undefined : named;
};

type Preferred = { camera: string; speaker: string };

/**
 * If the operator has chosen no output, this is the system's default at the time when monitoring begins. It must never
 * switch to another output by itself, or the room could hear what the operator monitors.
 */
const pickSpeakerId = (state: StudioState, speakers: readonly DeviceEntry[], preferred: string): string => {
  const known = [preferred, state.monitoringEnabled ? state.selectedSpeakerId : ''];
  const chosen = known.find((id) => id && (id !== 'default' || isListed(speakers, id)));
  return chosen ?? speakers[0]?.deviceId ?? '';
};

type Microphones = Pick<StudioState, 'microphones' | 'channels' | 'setAside' | 'chosenMicrophone'>;

/** A device belongs to one channel. The Mic takes none that an added input uses or waits for. */
export const freeMicrophones = ({ microphones, channels, setAside }: Omit<Microphones, 'chosenMicrophone'>) => {
  const taken = Object.values({ ...setAside?.channels, ...channels }).map(
    ({ sourceId = '', deviceLabel = '' }) =>
      findChosen(microphones, { deviceId: sourceId, label: deviceLabel })?.deviceId,
  );
  return microphones.filter(({ deviceId }) => deviceId && !taken.includes(deviceId));
};

/** The microphone that the Mic should use: the operator's choice or, without one, what the computer uses. */
export const wantedMicrophone = (state: Microphones): DeviceEntry | undefined => {
  const { microphones, chosenMicrophone } = state;
  return chosenMicrophone.deviceId ? findChosen(microphones, chosenMicrophone) : freeMicrophones(state)[0];
};

/** The changes to the state after a scan. An unchanged list stays the same object, so that nothing is drawn again. */
export const scannedFields = (state: StudioState, lists: DeviceLists, preferred: Preferred) => {
  const kept = (kind: keyof DeviceLists) =>
    JSON.stringify(state[kind]) === JSON.stringify(lists[kind]) ? state[kind] : lists[kind];
  const { cameras, microphones, speakers } = lists;
  const now = { ...state, microphones };
  // A chosen microphone stays chosen while it is unplugged, and no other one replaces it. On air this holds from the
  // first scan on, in a page that has taken over the show.
  const isChosen = state.devicesReady || isAtWork(state);
  // Choosing none, although there were some, is a choice as well.
  const isMicrophoneChosen =
    isChosen && (state.selectedMicrophoneId || state.microphones.some(({ deviceId }) => deviceId));
  return {
    devicesReady: true,
    cameras: kept('cameras'),
    microphones: kept('microphones'),
    speakers: kept('speakers'),
    selectedCameraId: pickDeviceId(cameras, state.selectedCameraId, preferred.camera),
    selectedMicrophoneId: isMicrophoneChosen
      ? state.selectedMicrophoneId
      : (wantedMicrophone(now)?.deviceId ?? pickDeviceId(freeMicrophones(now), state.selectedMicrophoneId, '')),
    selectedSpeakerId: pickSpeakerId(state, speakers, preferred.speaker),
  };
};
