export { CameraPickerDialog } from './cameras/picker/CameraPickerDialog';
export { createCapture } from './createCapture';
export { isDeviceBusyError } from './devices/busyNotice';
export type { Devices } from './devices/createDevices';
export type { DeviceRecovery } from './devices/deviceRecovery';
export { createLayerCaptures } from './layerCaptures';
export { mapMirroredRegions, mirroredScreensStore, useIsMirroredScreen } from './screens/mirroredScreens';
export { ScreenPickerHost, ScreenShareDialog } from './screens/ScreenShareDialog';
export { isScreenSourceConnected } from './screens/screenSlots';
