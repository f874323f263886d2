import type { CameraSource } from '../../composition';
import type { DeviceEntry } from '../state';

export type CameraMatch = { slotId: string; device: DeviceEntry; matchedBy: 'device-id' | 'label' };
type SavedCamera = Pick<CameraSource, 'id' | 'deviceId' | 'deviceLabel'>;

const comparable = (label = ''): string => label.trim().toLowerCase();

/**
 * Linux numbers cameras in the order in which they answer, and a browser makes their ids of these numbers. After a
 * restart, or when another camera is plugged in, an id may belong to another camera, which only its label tells.
 */
export const isSameCamera = (
  saved: Pick<CameraSource, 'deviceId' | 'deviceLabel'>,
  { deviceId, label }: DeviceEntry,
): boolean =>
  deviceId.trim() !== '' &&
  saved.deviceId.trim() === deviceId.trim() &&
  (!saved.deviceLabel || !label || comparable(saved.deviceLabel) === comparable(label));

/** A camera gets a new id in another socket. Its label finds it then, unless a second camera has the same. */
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
