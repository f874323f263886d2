import { CAMERA_RECONNECT_MESSAGE, type CameraSource } from '../../composition';
import { isAtWork, type Store, type StudioState } from '../../runtime';
import { type CanvasActions, canvasesOf, canvasOfScene } from '../../scenes';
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

  /** The layers that an audience sees while another scene is on the canvas. */
  const seenApart = (): string[] => {
    const state = store.getState();
    const { composition, outgoing, sceneId } = onAir.getState();
    if (!isAtWork(state) || sceneId === state.activeScene) return [];
    return [composition, ...outgoing].flatMap(({ cameraSources }) => cameraSources.map(({ id }) => id));
  };

  /** Finds the attached camera of each layer. The cameras of the production that is set aside belong to its layers. */
  const match = (slots: readonly CameraSource[]): CameraMatch[] => {
    const { cameras, setAside } = store.getState();
    const elsewhere = setAside ? canvasesOf(setAside) : [];
    const others = [...all(), ...elsewhere.flatMap(({ cameraSources }) => cameraSources)];
    return matchCamerasToDevices(slots, cameras, others);
  };

  /** Computed once for all layers: a large production has hundreds, and this runs at each step of a drag. */
  const look = (present: readonly CameraSource[]) => {
    const known = new Set(match(present).map(({ device }) => device));
    return {
      open: new Set(present.flatMap(({ id }) => cameraOf(id) ?? [])),
      /** Attached cameras that no layer knows. */
      spare: store.getState().cameras.filter((device) => !known.has(device)),
    };
  };
  type Look = ReturnType<typeof look>;

  /** Its camera was away, and another one of its name has got its id. */
  const hasLostId = (slot: CameraSource, { open }: Look): boolean =>
    [...open].some(({ deviceId, deviceLabel: label = '', devicePort }) => {
      const isTwin = devicePort && slot.devicePort && devicePort !== slot.devicePort;
      return isTwin && isSameCamera(slot, { deviceId, label });
    });

  const connectionOf = (slot: CameraSource, now: Look) => {
    const camera = cameraOf(slot.id);
    if (camera) {
      const { deviceId, deviceLabel, devicePort } = camera;
      const opened = { deviceId, label: deviceLabel ?? '', port: devicePort };
      return {
        deviceId,
        deviceLabel,
        devicePort: rememberDevice(opened, cameraOfLayer(slot)).port,
        enabled: true,
        unresolved: undefined,
        waitsForChoice: undefined,
        error: undefined,
      };
    }
    const trouble = troubles.get(slot.id);
    const hasSpare = trouble === 'missing' && now.spare.some(({ label }) => isNamed(label, slot.deviceLabel));
    return {
      ...(hasLostId(slot, now) && { deviceId: '' }),
      enabled: false,
      unresolved: true,
      error: trouble ? troubleText(trouble, slot, hasSpare) : CAMERA_RECONNECT_MESSAGE,
    };
  };
  /** Updates the camera layers in all scenes. */
  const describe = () => {
    const present = all();
    const ids = new Set(present.map(({ id }) => id));
    for (const id of troubles.keys()) if (!ids.has(id)) troubles.delete(id);
    for (const slot of store.getState().cameraSources)
      if (slot.waitsForChoice && !cameraOf(slot.id)) chosen.delete(slot.id);
    const now = look(present);
    for (const slot of present) layers.setCameraConnection(slot.id, connectionOf(slot, now));
  };

  return {
    all,
    empty,
    match,
    /**
     * The empty layers that wait for the same camera as this one, and the layer itself. The operator may choose another
     * camera for them, so what viewers see of another scene stays as it is.
     */
    waitingWith: (slot: CameraSource): string[] => {
      const seen = seenApart();
      const isAlike = (other: CameraSource) => !seen.includes(other.id) && waitForSameCamera(slot, other);
      return [slot.id, ...empty().flatMap((other) => (other.id !== slot.id && isAlike(other) ? other.id : []))];
    },
    waitsForChoice: ({ id, waitsForChoice }: CameraSource) => waitsForChoice && !chosen.has(id),
    /** Each scene may have a "Camera 1". If these are two equal cameras, the scene tells which one is meant. */
    nameOf: ({ id, name, deviceId, deviceLabel }: CameraSource): string => {
      const isUnclear = all().some(
        (other) => other.name === name && other.deviceLabel === deviceLabel && other.deviceId !== deviceId,
      );
      const state = store.getState();
      const scene = state.scenes.find((one) =>
        canvasOfScene(state, one.id)?.cameraSources.some((camera) => camera.id === id),
      );
      return isUnclear && scene ? `${name} in “${scene.name}”` : name;
    },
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
