import type { Store } from '../../../store';
import { type CameraSource, ownCameraOf } from '../../composition';
import type { StudioState } from '../../runtime';

/** What takes more than a press on "Camera" while the stage has a picture of the host to turn off. */
export type HostCameras = {
  /** The first one: what the operator has chosen for this computer. */
  open: (deviceId: string) => Promise<void>;
  reconnect: (camera: CameraSource) => void;
};

export const isHostCameraOn = (state: StudioState): boolean => ownCameraOf(state)?.enabled === true;

export const createCameraKey = (
  store: Pick<Store<StudioState>, 'getState'>,
  { open, reconnect }: HostCameras,
  toggle: () => void,
) => {
  let isOpening = false;
  const openFirst = (deviceId: string) => {
    // It takes a while, and whoever presses again wants no second one.
    if (isOpening) return;
    isOpening = true;
    void open(deviceId).finally(() => {
      isOpening = false;
    });
  };
  return (): void => {
    const state = store.getState();
    const camera = ownCameraOf(state);
    if (state.cameraSources.length === 0) openFirst(state.selectedCameraId);
    else if (camera && !camera.enabled) reconnect(camera);
    else toggle();
  };
};
