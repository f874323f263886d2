import type { Store } from '../../store';
import {
  type CameraSource,
  defaultCameraBox,
  defaultCameraBoxWithCrop,
  fitBoxToPicture,
  fullFrameBox,
  hasNoPictures,
  ownCameraOf,
  type SourceBox,
  type SourceFlags,
} from '../composition';
import type { StudioState } from '../runtime';
import type { Captures, OpenedCamera } from './captures';
import { changeEveryScene } from './everyCanvas';
import {
  beforeFirstTile,
  changeLayer,
  patchRecord,
  toggledVisible,
  withLayerBehind,
  withLayerInFront,
  withoutLayer,
} from './layerLists';

const newCameraId = (): string => {
  const digits = Math.floor(Math.random() * 0x1000000).toString(16);
  return `camera-${Date.now().toString(36)}-${digits.padStart(6, '0')}`;
};

/** Gives "Camera 2" if there are 1 and 3. */
export const nextNumberedName = (kind: string, present: readonly { name: string }[]): string => {
  const isTaken = (name: string) => present.some((source) => source.name === name);
  let number = 1;
  while (isTaken(`${kind} ${number}`)) number += 1;
  return `${kind} ${number}`;
};

/** Older parts of the state know one main camera. Its flags sum up all cameras. */
const withMainCamera = (state: StudioState): StudioState => {
  const open = state.cameraSources.filter(({ enabled }) => enabled);
  const mainCamera: SourceFlags = {
    locked: state.sources.mainCamera?.locked ?? false,
    enabled: open.length > 0,
    visible: open.some(({ visible }) => visible),
  };
  return { ...state, sources: { ...state.sources, mainCamera } };
};

/**
 * The host of a webinar has one tile. The eye button chooses the camera that it shows. If the operator switches that
 * camera off, no other replaces it. From then on, this choice counts, and not where the host was seen before they
 * stopped their camera.
 */
const withTileOf = (state: StudioState, id: string): StudioState => {
  const isOn = ownCameraOf(state)?.id === id;
  const cameraSources = state.cameraSources.map((camera) =>
    patchRecord<CameraSource>(camera, { visible: !isOn && camera.id === id, isStopped: undefined }),
  );
  return { ...state, cameraSources };
};

const stopped = (cameras: CameraSource[]): CameraSource[] =>
  cameras.some(({ visible }) => visible)
    ? cameras.map((camera) => (camera.visible ? { ...camera, visible: false, isStopped: true } : camera))
    : cameras;
const started = (cameras: CameraSource[]): CameraSource[] =>
  cameras.some(({ isStopped }) => isStopped)
    ? cameras.map(({ isStopped = false, ...camera }) => ({ ...camera, visible: isStopped }))
    : cameras;
/**
 * Stops the camera of a webinar's host in all scenes, or starts it again where it was seen. Otherwise the next scene
 * would show a host who has turned their camera off.
 */
export const withHostCamera = (state: StudioState, isOn: boolean): StudioState =>
  withMainCamera(
    changeEveryScene(state, (canvas) => {
      const cameraSources = (isOn ? started : stopped)(canvas.cameraSources);
      return cameraSources === canvas.cameraSources ? canvas : { ...canvas, cameraSources };
    }),
  );

/** The copy of a camera hides the same parts as the original, from its first picture on. */
export type CopiedCamera = Pick<CameraSource, 'id' | 'filters' | 'visible' | keyof SourceBox>;
type NewCamera = OpenedCamera & { copied?: CopiedCamera };

/** Beside the original, or in its place if the original is not on this canvas. */
const boxOfCopy = ({ orientation, cameraSources }: StudioState, copied: CopiedCamera): SourceBox => {
  const { x, y, w, h, rotation = 0, crop } = copied;
  const isHere = cameraSources.some(({ id }) => id === copied.id);
  const room = defaultCameraBox(cameraSources.length, orientation);
  const box = isHere ? fitBoxToPicture(room, { width: w, height: h }) : { x, y, w, h };
  return { ...box, rotation, ...(crop && { crop }) };
};

/** The first camera of a scene without pictures fills the frame, behind every layer that comes later. */
const withCamera = (state: StudioState, id: string, { copied, aspect = 16 / 9, ...device }: NewCamera): StudioState => {
  const { system, orientation, cameraSources: present } = state;
  const isFirst = !copied && hasNoPictures(state);
  const box = isFirst
    ? fullFrameBox(orientation, aspect)
    : defaultCameraBoxWithCrop(present.length, orientation, aspect);
  const isShown = copied?.visible !== false;
  const camera: CameraSource = {
    ...device,
    ...(copied?.filters?.length && { filters: copied.filters }),
    rotation: 0,
    ...(copied ? boxOfCopy(state, copied) : box),
    id,
    name: nextNumberedName('Camera', present),
    visible: isShown && system !== 'varbinar',
    enabled: true,
    ...beforeFirstTile(state),
  };
  const listed = { ...state, cameraSources: [...present, camera] };
  // In a webinar, the host appears with the new camera if no other camera shows them.
  const isWanted = isShown && system === 'varbinar' && !ownCameraOf(state)?.enabled;
  const added = withMainCamera(isWanted ? withTileOf(listed, id) : listed);
  return isFirst ? withLayerBehind(added, id) : withLayerInFront(added, id);
};

type CameraConnection = Partial<
  Pick<CameraSource, 'deviceId' | 'deviceLabel' | 'devicePort' | 'enabled' | 'unresolved' | 'waitsForChoice' | 'error'>
>;

type Given = { store: Store<StudioState>; addLog: (line: string) => void; captures: Captures };

export const createCameraSources = ({ store, addLog, captures }: Given) => ({
  /** Adds the layer of a camera that has been opened, and returns its id. */
  addCameraSource: (opened: NewCamera): string => {
    const id = newCameraId();
    store.update((state) => withCamera(state, id, opened));
    return id;
  },
  /**
   * Notes in every scene which device the layer shows, and whether it is connected. Everything that the operator has
   * arranged stays.
   */
  setCameraConnection: (id: string, connection: CameraConnection) =>
    store.update((state) => {
      const changed = changeEveryScene(state, (canvas) =>
        changeLayer(canvas, 'cameraSources', id, (camera) => patchRecord<CameraSource>(camera, connection)),
      );
      return changed === state ? state : withMainCamera(changed);
    }),
  removeCamera: (id: string) => {
    const camera = store.getState().cameraSources.find((other) => other.id === id);
    if (!camera) return;
    store.update((state) => withMainCamera(withoutLayer(state, 'cameraSources', id)));
    addLog(`[camera] removed ${camera.name || id}`);
  },
  toggleCamera: (id: string) =>
    store.update((state) =>
      withMainCamera(
        state.system === 'varbinar' ? withTileOf(state, id) : changeLayer(state, 'cameraSources', id, toggledVisible),
      ),
    ),
  renameCamera: (id: string, wanted: string) => {
    const name = wanted.trim();
    if (!name) return;
    store.update((state) => changeLayer(state, 'cameraSources', id, (camera) => patchRecord(camera, { name })));
  },
  getCameraStream: captures.streamOf,
});
