import type { CameraSource } from '../../composition';
import type { DeviceEntry } from '../state';

export type CameraMatch = { slotId: string; device: DeviceEntry; matchedBy: 'device-id' | 'label' };
type SavedCamera = Pick<CameraSource, 'id' | 'deviceId' | 'deviceLabel'>;

const comparable = (label = ''): string => label.trim().toLowerCase();

/**
 * The browser's id of a camera depends on the order in which Linux finds the cameras. After a restart, or with another
 * camera plugged in, it may belong to another one, so the label must match, too.
 */
export const isSameCamera = (
  saved: Pick<CameraSource, 'deviceId' | 'deviceLabel'>,
  { deviceId, label }: DeviceEntry,
): boolean =>
  deviceId.trim() !== '' &&
  saved.deviceId.trim() === deviceId.trim() &&
  (!saved.deviceLabel || !label || comparable(saved.deviceLabel) === comparable(label));

/** In another socket a camera gets a new id. It is then found by its label, if that is unique. */
export const matchCamerasToDevices = (
  saved: readonly SavedCamera[],
  devices: readonly DeviceEntry[],
): CameraMatch[] => {
  const present = devices.filter(({ deviceId }) => deviceId.trim());
  return saved.flatMap((camera): CameraMatch[] => {
    const same = present.find((device) => isSameCamera(camera, device));
    if (same) return [{ slotId: camera.id, device: same, matchedBy: 'device-id' }];
    const label = comparable(camera.deviceLabel);
    const [named, second] = present.filter((device) => label && comparable(device.label) === label);
    return named && !second ? [{ slotId: camera.id, device: named, matchedBy: 'label' }] : [];
  });
};
