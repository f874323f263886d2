import type { NamedDevice, PluggedDevice } from '../../../../bridge/devices/devices';
import type { ChosenDevice, StudioState } from '../../runtime';
import type { DeviceEntry } from '../state';
import { findChosen, isNamed, rememberDevice } from './knownDevices';
import { isOutputInUse } from './outputInUse';

export type DeviceLists = Pick<StudioState, 'cameras' | 'microphones' | 'speakers'>;
/** As the browser lists it. */
export type ListedDevice = Pick<MediaDeviceInfo, 'deviceId' | 'label' | 'kind' | 'groupId'> &
  Pick<DeviceEntry, 'port' | 'isHeadphones'>;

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
 * Adds the ports. Host and browser list devices of one name in the same order. If their numbers differ, a device has
 * just come or gone; the next scan then shows the ports.
 */
export const withPorts = (devices: readonly ListedDevice[], plugged: readonly PluggedDevice[]): ListedDevice[] =>
  devices.map(({ deviceId, label, kind, groupId }) => {
    const isLike = (other: ListedDevice | PluggedDevice) => other.kind === kind && other.label === label;
    const equals = devices.filter((other) => isLike(other) && !isAlias(other));
    const ports = plugged.filter(isLike).map(({ port }) => port);
    const isSure = ports.length === equals.length && new Set(ports).size === ports.length;
    const port = isSure ? ports[equals.findIndex((other) => other.deviceId === deviceId)] : undefined;
    return { deviceId, label, kind, groupId, ...(port && { port }) };
  });

export const withHeadphones = (
  devices: readonly ListedDevice[],
  headphones: readonly NamedDevice[],
): ListedDevice[] => {
  const worn = headphones.map((named) => findNamed(devices, named));
  return devices.map((device) => (worn.includes(device) ? { ...device, isHeadphones: true } : device));
};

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
  twinNames: readonly string[] = [],
): DeviceLists => {
  const hasTwin = (device: DeviceEntry, entries: readonly DeviceEntry[]) =>
    twinNames.some((name) => isNamed(name, device.label)) ||
    entries.some((other) => other !== device && isNamed(other.label, device.label));
  const listOf = (listed: MediaDeviceKind, unnamed: string) => {
    const standard = defaults?.find(({ kind }) => kind === listed);
    const entries = devices
      .filter(({ kind }) => kind === listed)
      .map(({ deviceId, label, kind, groupId, port, isHeadphones }, index) => ({
        deviceId,
        label: label.trim() || `${unnamed} ${index + 1}`,
        kind,
        groupId,
        ...(port && { port }),
        ...(isHeadphones && { isHeadphones }),
      }));
    const first = defaults ? standard && findNamed(devices, standard) : findDefault(entries);
    const once = dedupeMediaDevices(entries);
    return withDefaultFirst(
      once.map((device) => (hasTwin(device, once) ? { ...device, hasTwin: true } : device)),
      first?.deviceId,
    );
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
export const chosenDevice = (
  devices: readonly DeviceEntry[],
  deviceId: string,
  before?: ChosenDevice,
): ChosenDevice => {
  // A device that may not be used is listed without an id.
  const device = devices.find((other) => deviceId && other.deviceId === deviceId);
  if (device) return rememberDevice(device, before);
  return before?.deviceId === deviceId ? before : { deviceId, label: '' };
};

type Preferred = {
  camera: string;
  speaker: string;
  /** The output of `selectedSpeakerId`, as it was when it was last there. */
  usedSpeaker?: ChosenDevice;
};

/**
 * If the operator has chosen no output, this is the system's default. While they have something to hear, Studio waits
 * for an unplugged output: on another one, the room could hear it. With "Monitor" on, it does not follow a new default
 * either.
 */
const pickSpeakerId = (state: StudioState, speakers: readonly DeviceEntry[], preferred: Preferred): string => {
  const { selectedSpeakerId, monitoringEnabled } = state;
  const used = preferred.usedSpeaker && findChosen(speakers, preferred.usedSpeaker);
  const isKept = monitoringEnabled || (isOutputInUse(state) && !used);
  const known = [preferred.speaker, isKept ? (used?.deviceId ?? selectedSpeakerId) : ''];
  const chosen = known.find((id) => id && (id !== 'default' || isListed(speakers, id)));
  return chosen ?? speakers[0]?.deviceId ?? '';
};

type Microphones = Pick<StudioState, 'microphones' | 'channels' | 'setAside' | 'chosenMicrophone'>;

/** The devices of the inputs that the operator has added, in both productions. */
const addedInputs = ({ channels, setAside }: Microphones): ChosenDevice[] =>
  Object.values({ ...setAside?.channels, ...channels }).flatMap(({ sourceId, deviceLabel = '', devicePort }) =>
    sourceId ? { deviceId: sourceId, label: deviceLabel, port: devicePort } : [],
  );

/** Finds the device of the Mic or of an added input. Neither takes one that belongs to another channel. */
export const findMicrophone = (state: Microphones, wanted: ChosenDevice): DeviceEntry | undefined =>
  findChosen(state.microphones, wanted, [state.chosenMicrophone, ...addedInputs(state)]);

/** A device belongs to one channel. The Mic takes none that an added input uses or waits for. */
export const freeMicrophones = (state: Microphones): DeviceEntry[] => {
  const taken = addedInputs(state).map((input) => findMicrophone(state, input));
  return state.microphones.filter((device) => device.deviceId && !taken.includes(device));
};

/** The microphone that the Mic should use: the operator's choice or, without one, what the computer uses. */
export const wantedMicrophone = (state: Microphones): DeviceEntry | undefined =>
  state.chosenMicrophone.deviceId ? findMicrophone(state, state.chosenMicrophone) : freeMicrophones(state)[0];

/** The changes to the state after a scan. An unchanged list stays the same object, so that nothing is drawn again. */
export const scannedFields = (state: StudioState, lists: DeviceLists, preferred: Preferred, isTakingOver = false) => {
  const kept = (kind: keyof DeviceLists) =>
    JSON.stringify(state[kind]) === JSON.stringify(lists[kind]) ? state[kind] : lists[kind];
  const { cameras, microphones, speakers } = lists;
  const now = { ...state, microphones };
  // A chosen microphone stays chosen while it is unplugged, and no other one replaces it. In a page that has taken over
  // a show, this holds from the first scan on: its Mic may be open.
  const isChosen = state.devicesReady || isTakingOver;
  // Choosing none, although there were some, is a choice as well.
  const isMicrophoneChosen =
    isChosen && (state.selectedMicrophoneId || state.microphones.some(({ deviceId }) => deviceId));
  const chosen = findMicrophone(now, state.chosenMicrophone);
  return {
    devicesReady: true,
    cameras: kept('cameras'),
    microphones: kept('microphones'),
    speakers: kept('speakers'),
    selectedCameraId: pickDeviceId(cameras, state.selectedCameraId, preferred.camera),
    selectedMicrophoneId: isMicrophoneChosen
      ? state.selectedMicrophoneId
      : (wantedMicrophone(now)?.deviceId ?? pickDeviceId(freeMicrophones(now), state.selectedMicrophoneId, '')),
    chosenMicrophone: chosen ? rememberDevice(chosen, state.chosenMicrophone) : state.chosenMicrophone,
    selectedSpeakerId: pickSpeakerId(state, speakers, preferred),
  };
};
