import type { Store } from '../../../store';
import { type CameraSource, ownCameraOf } from '../../composition';
import type { StudioState } from '../../runtime';

/** Opens or reconnects the host's camera when there is no running one to switch on or off. */
export type HostCameras = {
  /** Adds the first camera, with the device that is selected on this computer. */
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
    // Opening takes a while. Another press must not add a second camera.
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
