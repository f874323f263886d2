import { CAMERA_RECONNECT_MESSAGE, type CameraSource } from '../../composition';
import type { Store, StudioState } from '../../runtime';
import { type CanvasActions, canvasesOf } from '../../scenes';
import { isNamed, rememberDevice } from '../devices/knownDevices';
import { heldCompositions, type OnAir } from '../heldLayers';
import type { LayerCaptures } from '../layerCaptures';
import { type CameraMatch, cameraOfLayer, isSameCamera, matchCamerasToDevices } from '../restore/matchCameras';
import type { CameraCapture } from './cameraDevices';
import { type CameraTrouble, troubleText } from './cameraTexts';

type Given = {
  store: Store<StudioState>;
  onAir: OnAir;
  captures: LayerCaptures;
  layers: Pick<CanvasActions, 'setCameraConnection'>;
};

const waitForSameCamera = (one: CameraSource, other: CameraSource): boolean =>
  isNamed(one.deviceLabel, other.deviceLabel) &&
  (one.devicePort && other.devicePort
    ? one.devicePort === other.devicePort
    : one.deviceId !== '' && one.deviceId === other.deviceId);

/**
 * The camera layers in all scenes and on Vero. A layer keeps its id when its camera goes and returns, so the picture
 * comes back on Vero without a TAKE.
 */
export const createCameraSlots = ({ store, onAir, captures, layers }: Given) => {
  const troubles = new Map<string, CameraTrouble>();

  /**
   * Layers from a project for which the operator has chosen a camera since. Vero may have an older record that still
   * waits.
   */
  const chosen = new Set<string>();

  const cameraOf = (id: string) => (captures.captureOf(id) as CameraCapture | undefined)?.camera;

  /** Vero may have an older record of a layer, so the scenes come first. */
  const all = (): CameraSource[] => {
    const state = store.getState();
    const cameras = new Map<string, CameraSource>();
    const compositions = [...canvasesOf(state), ...heldCompositions(state, onAir.getState())];
    for (const camera of compositions.flatMap(({ cameraSources }) => cameraSources))
      if (!cameras.has(camera.id)) cameras.set(camera.id, camera);
    return [...cameras.values()];
  };
  const empty = () => all().filter(({ id }) => !cameraOf(id));

  /** Finds the attached camera of each layer. The cameras of the production that is set aside belong to its layers. */
  const match = (slots: readonly CameraSource[]): CameraMatch[] => {
    const { cameras, setAside } = store.getState();
    const elsewhere = setAside ? canvasesOf(setAside) : [];
    const others = [...all(), ...elsewhere.flatMap(({ cameraSources }) => cameraSources)];
    return matchCamerasToDevices(slots, cameras, others);
  };

  /** A camera of this name is attached, and no layer knows it. */
  const hasSpare = ({ deviceLabel }: CameraSource): boolean => {
    const known = match(all()).map(({ device }) => device);
    return store.getState().cameras.some((device) => isNamed(device.label, deviceLabel) && !known.includes(device));
  };

  /** Its camera was away, and another one of its name has got its id. */
  const hasLostId = (slot: CameraSource): boolean =>
    all().some(({ id }) => {
      const camera = cameraOf(id);
      const isTwin = camera?.devicePort && slot.devicePort && camera.devicePort !== slot.devicePort;
      return isTwin && isSameCamera(slot, { deviceId: camera.deviceId, label: camera.deviceLabel ?? '' });
    });

  const connectionOf = (slot: CameraSource) => {
    const camera = cameraOf(slot.id);
    if (camera) {
      const { deviceId, deviceLabel, devicePort, aspect } = camera;
      const opened = { deviceId, label: deviceLabel ?? '', port: devicePort };
      return {
        deviceId,
        deviceLabel,
        devicePort: rememberDevice(opened, cameraOfLayer(slot)).port,
        aspect,
        enabled: true,
        unresolved: undefined,
        waitsForChoice: undefined,
        error: undefined,
      };
    }
    const trouble = troubles.get(slot.id);
    return {
      ...(hasLostId(slot) && { deviceId: '' }),
      enabled: false,
      unresolved: true,
      error: trouble ? troubleText(trouble, slot, trouble === 'missing' && hasSpare(slot)) : CAMERA_RECONNECT_MESSAGE,
    };
  };
  /** Updates the camera layers in all scenes. */
  const describe = () => {
    const present = all();
    const ids = new Set(present.map(({ id }) => id));
    for (const id of troubles.keys()) if (!ids.has(id)) troubles.delete(id);
    for (const slot of store.getState().cameraSources)
      if (slot.waitsForChoice && !cameraOf(slot.id)) chosen.delete(slot.id);
    for (const slot of present) layers.setCameraConnection(slot.id, connectionOf(slot));
  };

  return {
    all,
    empty,
    match,
    /** The empty layers that wait for the same camera as this one, and the layer itself. */
    waitingWith: (slot: CameraSource): string[] => [
      slot.id,
      ...empty().flatMap((other) => (other.id !== slot.id && waitForSameCamera(slot, other) ? other.id : [])),
    ],
    waitsForChoice: ({ id, waitsForChoice }: CameraSource) => waitsForChoice && !chosen.has(id),
    troubleOf: (id: string) => troubles.get(id),
    describe,
    fill: (ids: readonly string[], capture: CameraCapture) => {
      for (const id of ids) {
        captures.attach(id, capture);
        troubles.delete(id);
        chosen.add(id);
      }
      describe();
    },
    /** Empties the layers, with the reason to show. */
    vacate: (ids: readonly string[], trouble: CameraTrouble) => {
      for (const id of ids) {
        captures.detach(id);
        troubles.set(id, trouble);
      }
      describe();
    },
  };
};
export type CameraSlots = ReturnType<typeof createCameraSlots>;
