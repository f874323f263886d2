import type { CameraSource } from '../../composition';
import type { DeviceEntry } from '../state';

export type CameraMatch = { slotId: string; deviceId: string; matchedBy: 'device-id' | 'label' };
type SavedCamera = Pick<CameraSource, 'id' | 'deviceId' | 'deviceLabel'>;

const comparable = (label = ''): string => label.trim().toLowerCase();

/** A camera gets a new id in another socket. Its label finds it then, unless a second camera has the same. */
export const matchCamerasToDevices = (
  saved: readonly SavedCamera[],
  devices: readonly DeviceEntry[],
): CameraMatch[] => {
  const present = devices.filter(({ deviceId }) => deviceId.trim());
  return saved.flatMap(({ id: slotId, deviceId, deviceLabel }): CameraMatch[] => {
    const same = present.find((device) => device.deviceId.trim() === deviceId.trim());
    if (same) return [{ slotId, deviceId: same.deviceId, matchedBy: 'device-id' }];
    const label = comparable(deviceLabel);
    const [named, second] = present.filter((device) => label && comparable(device.label) === label);
    return named && !second ? [{ slotId, deviceId: named.deviceId, matchedBy: 'label' }] : [];
  });
};
