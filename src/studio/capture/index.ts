export { isOpeningAgain } from './cameras/cameraTexts';
export { LivePicture } from './cameras/picker/CameraPicker';
export { CameraPickerDialog } from './cameras/picker/CameraPickerDialog';
export type { PreviewOutcome } from './cameras/picker/cameraPreview';
export { isVirtualCameraLabel } from './cameras/picker/cameraRows';
export { useCameraPreview } from './cameras/picker/useCameraPreview';
export { type Capture, createCapture, useCapture } from './createCapture';
export { isDeviceBusyError } from './devices/busyNotice';
export type { Devices } from './devices/createDevices';
export { chosenDevice, findMicrophone, freeMicrophones, isListed, wantedMicrophone } from './devices/deviceLists';
export type { DeviceRecovery } from './devices/deviceRecovery';
export { isHeardWithoutMonitor, isOutputInUse } from './devices/outputInUse';
export {
  heldCompositions,
  /** @internal */
  heldLayerIds,
  type OnAir,
  type Shown,
  scenesSoon,
  scenesWithinReach,
} from './heldLayers';
export { createLayerCaptures, type LayerCaptures } from './layerCaptures';
export { askForDisplay } from './screens/askForDisplay';
export { createBorderCrop } from './screens/borderCrop';
export { mapMirroredRegions, mirroredScreensStore, useIsMirroredScreen } from './screens/mirroredScreens';
export { ScreenPickerHost, ScreenShareDialog } from './screens/ScreenShareDialog';
export { isScreenSourceConnected } from './screens/screenSlots';
export { capturePart, type DeviceEntry } from './state';
