import { type CameraSource, ownCameraOf } from '../../composition';
import type { StudioState } from '../../runtime';

/** What takes more than a press on "Camera" while the stage has a picture of the host to turn off. */
export type HostCameras = {
  /** The first one: what the operator has chosen for this computer. */
  open: (deviceId: string) => void;
  reconnect: (camera: CameraSource) => void;
};

export const isHostCameraOn = (state: StudioState): boolean => ownCameraOf(state)?.enabled === true;

export const pressCamera = (state: StudioState, { open, reconnect }: HostCameras, toggle: () => void): void => {
  const camera = ownCameraOf(state);
  if (state.cameraSources.length === 0) open(state.selectedCameraId);
  else if (camera && !camera.enabled) reconnect(camera);
  else toggle();
};
