import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore } from '../../store';
import { cloneComposition, emptyComposition } from '../composition';
import { createNotices, type StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews } from '../scenes';
import { createDefaultStudioState } from '../studioState';
import { createCapture } from './createCapture';
import { createLayerCaptures } from './layerCaptures';

type TestCamera = { deviceId: string; label: string; failsWith?: string; hasOneSize?: boolean };

class TestTrack extends EventTarget {
  readyState = 'live';
  constructor(readonly camera: TestCamera) {
    super();
  }
  get label() {
    return this.camera.label;
  }
  getSettings = () => ({ deviceId: this.camera.deviceId, width: 1280, height: 720 });
  constraints: MediaTrackConstraints = {};
  applyConstraints = async (constraints: MediaTrackConstraints) => {
    this.constraints = constraints;
  };
  stop = () => {
    this.readyState = 'ended';
  };
}

/** The cameras of a test computer, as the browser offers them. */
const createTestDevices = (cameras: TestCamera[]) => {
  const tracks: TestTrack[] = [];
  const running = () => tracks.filter(({ readyState }) => readyState === 'live');
  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: async () => cameras.map((camera) => ({ ...camera, kind: 'videoinput', groupId: '' })),
    getUserMedia: async ({ video }: { video: true | { deviceId?: string | { exact: string }; width?: unknown } }) => {
      await new Promise((goOn) => setTimeout(goOn, 20));
      const { deviceId, width } = video === true ? {} : video;
      const withId = (id: string | undefined) => cameras.find((other) => other.deviceId === id);
      const camera = typeof deviceId === 'object' ? withId(deviceId.exact) : (withId(deviceId) ?? cameras[0]);
      if (!camera) throw new DOMException('Requested device not found', 'NotFoundError');
      if (camera.failsWith) throw new DOMException('No', camera.failsWith);
      if (camera.hasOneSize && width) throw new DOMException('width', 'OverconstrainedError');
      const track = new TestTrack(camera);
      tracks.push(track);
      return { getTracks: () => [track], getVideoTracks: () => [track] };
    },
  });
  const endTracks = (deviceId: string) => {
    for (const track of running().filter(({ camera }) => camera.deviceId === deviceId)) {
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
  };
  const unlist = (deviceId: string) => {
    cameras.splice(0, cameras.length, ...cameras.filter((camera) => camera.deviceId !== deviceId));
    mediaDevices.dispatchEvent(new Event('devicechange'));
  };
  return {
    mediaDevices,
    constraintsOf: (deviceId: string) => running().find(({ camera }) => camera.deviceId === deviceId)?.constraints,
    openIds: () => running().map(({ camera }) => camera.deviceId),
    endTracks,
    unlist,
    pull: (deviceId: string) => {
      unlist(deviceId);
      endTracks(deviceId);
    },
    plug: (camera: TestCamera) => {
      cameras.push(camera);
      mediaDevices.dispatchEvent(new Event('devicechange'));
    },
  };
};

/** Canvas and capture with made-up cameras, for tests. */
export const captureWith = (cameras: TestCamera[], fields: Partial<StudioState> = {}) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  const { mediaDevices, ...computer } = createTestDevices(cameras);
  const navigator = { mediaDevices, permissions: { query: async () => new EventTarget() } };
  const page = Object.assign(new EventTarget(), { navigator }) as unknown as Window;
  const bridge = { devices: { cameraUsers: async () => ({ users: ['Video Call'] }) } } as VarNeloBridge;
  const logged: string[] = [];
  const addLog = (line: string) => logged.push(line);
  const fed = new Map<string, unknown>();
  const captures = createLayerCaptures({
    setTrack: (id, track) => (track ? fed.set(id, track) : fed.delete(id)),
    setResting: () => {},
  });
  const onAir = createStore({ composition: emptyComposition(store.getState()), outgoing: [] });
  const notices = createNotices(store);
  const layers = createCanvas({ store, previews: createCanvasPreviews(page), addLog, captures }).actions;
  const host = { bridge, heldFrame: () => undefined, isSaturated: () => false };
  const capture = createCapture({ ...host, store, page, captures, layers, onAir, notices, addLog });
  return {
    ...computer,
    store,
    page,
    logged,
    actions: { ...layers, ...capture.actions, ...notices },
    dispose: capture.dispose,
    layers: () => store.getState().cameraSources,
    notice: () => store.getState().noticeModal,
    /** The id of the camera whose track the layer's feed has. */
    fedWith: (layerId = '') => (fed.get(layerId) as TestTrack | undefined)?.camera.deviceId,
    take: () => onAir.update(() => ({ composition: cloneComposition(store.getState()), outgoing: [] })),
  };
};
