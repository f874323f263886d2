import type { CameraSource } from '../../composition';
import type { ChosenDevice } from '../../runtime';
import { findChosen, isNamed } from '../devices/knownDevices';
import type { DeviceEntry } from '../state';

export type CameraMatch = { slotId: string; device: DeviceEntry; matchedBy: 'device-id' | 'port' | 'label' };
type SavedCamera = Pick<CameraSource, 'deviceId' | 'deviceLabel' | 'devicePort'>;

/** The camera that a layer shows or waits for. */
export const cameraOfLayer = ({ deviceId, deviceLabel = '', devicePort }: SavedCamera): ChosenDevice => ({
  deviceId,
  label: deviceLabel,
  port: devicePort,
});

/** A camera that was just listed or opened is still the same one if neither its id nor its name has changed. */
export const isSameCamera = (
  saved: Pick<CameraSource, 'deviceId' | 'deviceLabel'>,
  { deviceId, label }: Pick<DeviceEntry, 'deviceId' | 'label'>,
): boolean =>
  deviceId.trim() !== '' &&
  saved.deviceId.trim() === deviceId.trim() &&
  (!saved.deviceLabel || !label || isNamed(saved.deviceLabel, label));

/** `others` are all camera layers: none takes a camera that belongs to another one. */
export const matchCamerasToDevices = (
  saved: readonly (SavedCamera & { id: string })[],
  devices: readonly DeviceEntry[],
  others: readonly SavedCamera[] = [],
): CameraMatch[] => {
  const claims = others.map(cameraOfLayer);
  return saved.flatMap((camera): CameraMatch[] => {
    const device = findChosen(devices, cameraOfLayer(camera), claims);
    if (!device) return [];
    const isInItsPort = device.port !== undefined && device.port === camera.devicePort;
    const matchedBy = device.deviceId === camera.deviceId.trim() ? 'device-id' : isInItsPort ? 'port' : 'label';
    return [{ slotId: camera.id, device, matchedBy }];
  });
};
