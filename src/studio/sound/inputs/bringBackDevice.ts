import type { DeviceRecovery } from '../../capture';
import { keepTrying } from './keepTrying';

export type Recovery = Pick<DeviceRecovery, 'recoverDroppedDevice'>;

type LostDevice = {
  deviceId: string;
  /** Resolves to true once the device is heard again. */
  reopen: () => Promise<boolean>;
  /** False as soon as the device is unplugged. The list of devices then shows its return. */
  stillWanted: () => boolean;
  gone: () => void;
};

/**
 * Keeps trying even after the operator has closed the notice about a busy device: they may only need the screen, and
 * still want to be heard.
 */
export const bringBackDevice = async (recovery: Recovery, { deviceId, ...device }: LostDevice): Promise<void> => {
  await recovery.recoverDroppedDevice('microphone', deviceId, device);
  if (device.stillWanted()) await keepTrying(() => device.reopen().catch(() => false), device.stillWanted);
};
