import { CAMERA_RECONNECT_MESSAGE, type CameraSource } from '../../composition';
import type { Store, StudioState } from '../../runtime';
import type { CanvasActions } from '../../scenes';
import { heldCompositions, type OnAir } from '../heldLayers';
import type { LayerCaptures } from '../layerCaptures';
import { isSameCamera } from '../restore/matchCameras';
import type { DeviceEntry } from '../state';
import type { CameraCapture } from './cameraDevices';
import { type CameraTrouble, troubleText } from './cameraTexts';

type Given = {
  store: Store<StudioState>;
  onAir: OnAir;
  captures: LayerCaptures;
  layers: Pick<CanvasActions, 'setCameraConnection'>;
};

const keyOf = (deviceId: string, label = ''): string => JSON.stringify([deviceId, label]);

/**
 * The camera layers on the canvas, on Vero and in the other scenes. A layer keeps its id when its camera goes and
 * returns, so the picture comes back on Vero without a TAKE.
 */
export const createCameraSlots = ({ store, onAir, captures, layers }: Given) => {
  const troubles = new Map<string, CameraTrouble>();
  /** For each camera, by id and label: the cameras that were attached together with it. */
  const neighbours = new Map<string, readonly DeviceEntry[]>();

  /**
   * Layers from a project for which the operator has chosen a camera since. Vero may have an older record that still
   * waits.
   */
  const chosen = new Set<string>();

  const cameraOf = (id: string) => (captures.captureOf(id) as CameraCapture | undefined)?.camera;

  const held = () => heldCompositions(store.getState(), onAir.getState());
  /** Those on the canvas come first, then those on Vero. The first record of a layer counts. */
  const all = (): CameraSource[] => {
    const cameras = new Map<string, CameraSource>();
    for (const camera of held().flatMap(({ cameraSources }) => cameraSources))
      if (!cameras.has(camera.id)) cameras.set(camera.id, camera);
    return [...cameras.values()];
  };
  /** The other cameras beside this one. Another scene may show the same camera in a layer of its own. */
  const besides = ({ id }: CameraSource): CameraSource[] =>
    held()
      .map(({ cameraSources }) => cameraSources)
      .filter((cameras) => cameras.some((camera) => camera.id === id))
      .flatMap((cameras) => cameras.filter((camera) => camera.id !== id));

  const connectionOf = (slot: CameraSource) => {
    const camera = cameraOf(slot.id);
    if (camera) {
      const { deviceId, deviceLabel, aspect } = camera;
      return {
        deviceId,
        deviceLabel,
        aspect,
        enabled: true,
        unresolved: undefined,
        waitsForChoice: undefined,
        error: undefined,
      };
    }
    const trouble = troubles.get(slot.id);
    return { enabled: false, unresolved: true, error: trouble ? troubleText(trouble, slot) : CAMERA_RECONNECT_MESSAGE };
  };
  /** Updates the camera layers on the canvas. A scene returns with the state that it had when it left. */
  const describeOnCanvas = () => {
    const present = new Set(all().map(({ id }) => id));
    for (const id of troubles.keys()) if (!present.has(id)) troubles.delete(id);
    for (const slot of store.getState().cameraSources) {
      if (slot.waitsForChoice && !cameraOf(slot.id)) chosen.delete(slot.id);
      layers.setCameraConnection(slot.id, connectionOf(slot));
    }
  };

  return {
    all,
    empty: () => all().filter(({ id }) => !cameraOf(id)),
    waitsForChoice: ({ id, waitsForChoice }: CameraSource) => waitsForChoice && !chosen.has(id),
    troubleOf: (id: string) => troubles.get(id),
    describeOnCanvas,
    /** Two cameras of one model have the same label. A camera that was attached beside the lost one is another one. */
    isOtherDevice: (slot: CameraSource, device: DeviceEntry): boolean => {
      if (isSameCamera(slot, device)) return false;
      const attached = neighbours.get(keyOf(slot.deviceId, slot.deviceLabel)) ?? [];
      return (
        attached.some((other) => keyOf(other.deviceId, other.label) === keyOf(device.deviceId, device.label)) ||
        besides(slot).some((other) => isSameCamera(other, device))
      );
    },
    noteNeighbours: () => {
      const { cameras } = store.getState();
      for (const { deviceId, label } of cameras) neighbours.set(keyOf(deviceId, label), cameras);
    },
    fill: (ids: readonly string[], capture: CameraCapture) => {
      for (const id of ids) {
        captures.attach(id, capture);
        troubles.delete(id);
        chosen.add(id);
      }
      describeOnCanvas();
    },
    /** Empties the layers, with the reason to show. */
    vacate: (ids: readonly string[], trouble: CameraTrouble) => {
      for (const id of ids) {
        captures.detach(id);
        troubles.set(id, trouble);
      }
      describeOnCanvas();
    },
  };
};
export type CameraSlots = ReturnType<typeof createCameraSlots>;
