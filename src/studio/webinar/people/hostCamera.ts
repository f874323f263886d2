import { type Store, watch } from '../../../store';
import { type CameraSource, ownCameraOf } from '../../composition';
import type { StudioState } from '../../runtime';

export type HostCameras = {
  toggle: (id: string) => void;
  /** Opens the one that the operator has chosen for this computer. */
  open: (deviceId: string) => void;
  reconnect: (camera: CameraSource) => void;
};

export const isHostCameraOn = (state: StudioState): boolean => ownCameraOf(state)?.enabled === true;

/** The host has one picture on the stage. It is turned off, and comes back as the same one. */
export const createHostCamera = (store: Store<StudioState>, cameras: HostCameras) => {
  const current = (state: StudioState) => ownCameraOf(state)?.id;
  let lastId = current(store.getState());
  const stop = watch(store, current, (id) => {
    lastId = id ?? lastId;
  });
  return {
    toggleHostCamera: () => {
      const { cameraSources, selectedCameraId } = store.getState();
      const camera = cameraSources.find(({ id }) => id === lastId) ?? cameraSources[0];
      if (!camera) cameras.open(selectedCameraId);
      else if (camera.enabled) cameras.toggle(camera.id);
      else cameras.reconnect(camera);
    },
    dispose: stop,
  };
};
