import type { DeviceRecovery } from '../../capture';
import { keepTrying } from './keepTrying';

export type Recovery = Pick<DeviceRecovery, 'recoverDroppedDevice'>;

type LostDevice = {
  deviceId: string;
  /** True when it is heard again. */
  reopen: () => Promise<boolean>;
  /** False as soon as it is no longer attached: its return is then seen in the list of devices. */
  stillWanted: () => boolean;
  gone: () => void;
};

/** The notice about a busy device may be closed by somebody who needs the desk, and still wants to be heard. */
export const bringBackDevice = async (recovery: Recovery, { deviceId, ...device }: LostDevice): Promise<void> => {
  await recovery.recoverDroppedDevice('microphone', deviceId, device);
  if (device.stillWanted()) await keepTrying(() => device.reopen().catch(() => false), device.stillWanted);
};
