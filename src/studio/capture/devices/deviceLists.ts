import type { DeviceEntry, StudioState } from '../../runtime';

export type DeviceLists = Pick<StudioState, 'cameras' | 'microphones' | 'speakers'>;
type ListedDevice = Pick<MediaDeviceInfo, 'deviceId' | 'label' | 'kind' | 'groupId'>;

/** Names under which the system lists one of its devices a second time. */
const isAlias = ({ deviceId }: DeviceEntry): boolean => ['', 'default', 'communications'].includes(deviceId);

const dedupeMediaDevices = (devices: readonly DeviceEntry[]): DeviceEntry[] => {
  const once = devices.filter(
    ({ deviceId }, index) => !deviceId || devices.findIndex((other) => other.deviceId === deviceId) === index,
  );
  const realGroups = new Set(once.filter((device) => !isAlias(device)).map(({ groupId }) => groupId));
  return once.filter((device) => !(isAlias(device) && device.groupId && realGroups.has(device.groupId)));
};

export const listMediaDevices = (devices: readonly ListedDevice[]): DeviceLists => {
  const listOf = (kind: MediaDeviceKind, unnamed: string) =>
    dedupeMediaDevices(
      devices
        .filter((device) => device.kind === kind)
        .map(({ deviceId, label, groupId }, index) => ({
          deviceId,
          label: label.trim() || `${unnamed} ${index + 1}`,
          kind,
          groupId,
        })),
    );
  return {
    cameras: listOf('videoinput', 'Camera'),
    microphones: listOf('audioinput', 'Microphone'),
    speakers: listOf('audiooutput', 'Audio Output'),
  };
};

export const isListed = (devices: readonly DeviceEntry[], deviceId: string): boolean =>
  deviceId !== '' && devices.some((device) => device.deviceId === deviceId);

/** While nothing is attached the choice is kept for the device's return. */
export const pickDeviceId = (devices: readonly DeviceEntry[], current: string, preferred: string): string => {
  const [first] = devices;
  if (!first) return preferred || current;
  return [preferred, current].find((id) => isListed(devices, id)) ?? first.deviceId;
};

type Preferred = { camera: string; microphone: string; audioInterface: string; speaker: string };

/** The state's fields after a scan. A list that has not changed stays the same object, and wakes nobody. */
export const scannedFields = (state: StudioState, lists: DeviceLists, preferred: Preferred) => {
  const kept = (kind: keyof DeviceLists) =>
    JSON.stringify(state[kind]) === JSON.stringify(lists[kind]) ? state[kind] : lists[kind];
  const { cameras, microphones, speakers } = lists;
  return {
    devicesReady: true,
    cameras: kept('cameras'),
    microphones: kept('microphones'),
    speakers: kept('speakers'),
    selectedCameraId: pickDeviceId(cameras, state.selectedCameraId, preferred.camera),
    selectedMicrophoneId: pickDeviceId(microphones, state.selectedMicrophoneId, preferred.microphone),
    selectedAudioInterfaceId: pickDeviceId(microphones, state.selectedAudioInterfaceId, preferred.audioInterface),
    // Never another output by itself: what the operator monitors could then sound in the room.
    selectedSpeakerId: [preferred.speaker, state.selectedSpeakerId].find((id) => isListed(speakers, id)) ?? '',
  };
};
