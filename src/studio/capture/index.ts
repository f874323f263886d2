export { CameraPickerDialog } from './cameras/picker/CameraPickerDialog';
export { createCapture } from './createCapture';
export { isDeviceBusyError } from './devices/busyNotice';
export type { DeviceRecovery } from './devices/deviceRecovery';
export { createLayerCaptures } from './layerCaptures';
