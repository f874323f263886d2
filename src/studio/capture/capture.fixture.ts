/*
 * Builds a whole capture area on a made-up computer, so that tests can plug, pull and open devices
 * and then look at the result. Fake cameras and a fake desktop stand behind the interfaces of the
 * browser and the host, while the store, the canvas and the capture code are the real ones. Tests
 * act through the returned actions and device functions, and read back from the layers, the log
 * and the tracks fed to each layer. Much of the work is asynchronous, so a result may need waiting
 * for.
 */
import { type DesktopSourceName, sourceTypeOf } from '../../../bridge/devices/desktop';
import type { PluggedDevice } from '../../../bridge/devices/devices';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore } from '../../store';
import { cloneComposition, emptyComposition } from '../composition';
import { createNotices, type StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews } from '../scenes';
import { createDefaultStudioState } from '../studioState';
import { createCapture } from './createCapture';
import type { ChangeOnAir, OnAir } from './heldLayers';
import { createLayerCaptures } from './layerCaptures';
import type { DisplayCapture } from './screens/displayCapture';

/**
 * `failsWith` is the name of the error that opening this camera throws. `hasOneSize` makes it
 * refuse any request that has a width. Only a camera with a `port` appears among the plugged
 * devices of the host.
 */
export type TestCamera = { deviceId: string; label: string; port?: string; failsWith?: string; hasOneSize?: boolean };

/**
 * Also serves as the track of a display or window; its `deviceId` then holds the source id.
 */
class TestTrack extends EventTarget {
  readyState = 'live';
  constructor(readonly camera: TestCamera) {
    super();
  }
  get label() {
    return this.camera.label;
  }
  /**
   * The size stays 1280 by 720 whatever constraints were applied; those can be read from
   * `constraints`.
   */
  getSettings = () => ({ deviceId: this.camera.deviceId, width: 1280, height: 720 });
  constraints: MediaTrackConstraints = {};
  applyConstraints = async (constraints: MediaTrackConstraints) => {
    this.constraints = constraints;
  };
  /**
   * Fires no `ended` event, just as a browser fires none when the page itself stops a track.
   */
  stop = () => {
    this.readyState = 'ended';
  };
}

/** The cameras of a test computer, as the browser offers them. */
const createTestDevices = (cameras: TestCamera[]) => {
  // Stopped tracks stay in here, so whoever wants the open ones has to go through `running`.
  const tracks: TestTrack[] = [];
  const requested: string[] = [];
  const running = () => tracks.filter(({ readyState }) => readyState === 'live');
  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: async () => cameras.map((camera) => ({ ...camera, kind: 'videoinput', groupId: '' })),
    getUserMedia: async ({ video }: { video: true | { deviceId?: string | { exact: string }; width?: unknown } }) => {
      // The delay gives a test time to close a camera or change a layer while it is still opening.
      await new Promise((goOn) => setTimeout(goOn, 20));
      const { deviceId, width } = video === true ? {} : video;
      const withId = (id: string | undefined) => cameras.find((other) => other.deviceId === id);
      // An `exact` id that is not listed finds nothing and fails below. A plain id is only a wish:
      // if it is unknown or absent, the first camera answers.
      const camera = typeof deviceId === 'object' ? withId(deviceId.exact) : (withId(deviceId) ?? cameras[0]);
      // Noted before the failures below, so attempts that fail are counted, too.
      if (camera) requested.push(camera.deviceId);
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
      // `stop` alone would be silent. The event tells the code under test that the device ended
      // the track.
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
  };
  const unlist = (deviceId: string) => {
    // Changes the array in place, because the functions here all read this one. It is also the
    // array that the test passed in.
    cameras.splice(0, cameras.length, ...cameras.filter((camera) => camera.deviceId !== deviceId));
    mediaDevices.dispatchEvent(new Event('devicechange'));
  };
  // A test may raise `answersAfterMs` at any time; the next call of `pluggedDevices` reads it.
  const host = { answersAfterMs: 0 };
  const pluggedDevices = async (): Promise<PluggedDevice[]> => {
    if (host.answersAfterMs > 0) await new Promise((goOn) => setTimeout(goOn, host.answersAfterMs));
    return cameras.flatMap(({ label, port }) => (port ? { kind: 'videoinput', label, port } : []));
  };
  return {
    mediaDevices,
    host,
    pluggedDevices,
    /** The cameras that were asked for, one by one. */
    requested,
    constraintsOf: (deviceId: string) => running().find(({ camera }) => camera.deviceId === deviceId)?.constraints,
    openIds: () => running().map(({ camera }) => camera.deviceId),
    endTracks,
    unlist,
    pull: (deviceId: string) => {
      // Unlisted first, so that code which scans on `ended` no longer finds the camera.
      unlist(deviceId);
      endTracks(deviceId);
    },
    plug: (camera: TestCamera) => {
      cameras.push(camera);
      mediaDevices.dispatchEvent(new Event('devicechange'));
    },
  };
};

/** The displays and windows of a test computer, as the host lists and captures them. */
const createTestDesktop = (sources: DesktopSourceName[]) => {
  const shown: { sourceId: string; end: () => void }[] = [];
  let prepared = '';
  const collect = async (sourceId: string): Promise<DisplayCapture> => {
    const track = new TestTrack({ deviceId: sourceId, label: '' });
    const stream = { getTracks: () => [track], getVideoTracks: () => [track], getAudioTracks: () => [] };
    // The executor runs at once, so `close` can end this capture as soon as `collect` has been
    // called.
    const ended = new Promise<undefined>((resolve) => shown.push({ sourceId, end: () => resolve(undefined) }));
    return {
      stream: stream as unknown as MediaStream,
      picture: { width: 1280, height: 720 },
      setFrameRate: async () => {},
      ended,
      stop: track.stop,
    };
  };
  const close = (sourceId: string) => {
    // The source leaves the list before its captures end, so a search on `ended` does not find it
    // again.
    sources.splice(0, sources.length, ...sources.filter(({ id }) => id !== sourceId));
    for (const each of shown) if (each.sourceId === sourceId) each.end();
  };
  return {
    openers: { collect, askBrowser: () => collect('chosen in the browser') },
    bridge: {
      listSourceNames: async () => [...sources],
      prepareCaptureSource: async ({ sourceId }: { sourceId: string }) => {
        // Kept even if the source is unknown. `requestDisplayMedia` then gives the last prepared
        // id as its address.
        prepared = sourceId;
        return sources.some(({ id }) => id === sourceId) ? { ok: true } : { ok: false, reason: 'source not found' };
      },
      requestDisplayMedia: async () => ({ ok: true, address: prepared }),
    } as VarNeloBridge['desktop'],
    /** Opens a window, or switches a display on. */
    open: (id: string, name: string) => void sources.push({ id, name, type: sourceTypeOf(id) }),
    close,
  };
};

/** Canvas and capture with made-up cameras, and with a made-up desktop if there are `sources`, for tests. */
export const captureWith = (
  cameras: TestCamera[],
  fields: Partial<StudioState> = {},
  sources?: DesktopSourceName[],
) => {
  // `fields` replace whole top-level fields of the default state; they are not merged any deeper.
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  const { mediaDevices, pluggedDevices, ...computer } = createTestDevices(cameras);
  const desktop = createTestDesktop(sources ?? []);
  const navigator = { mediaDevices, permissions: { query: async () => new EventTarget() } };
  const page = Object.assign(new EventTarget(), { navigator }) as unknown as Window;
  const devices = { cameraUsers: async () => ({ users: ['Video Call'] }), pluggedDevices };
  // Without `sources` the bridge has no desktop, and the capture code behaves as in a browser: it
  // restores no screens and asks before leaving. An empty list still counts as a desktop.
  const bridge = { devices, ...(sources && { desktop: desktop.bridge }) } as VarNeloBridge;
  const logged: string[] = [];
  const addLog = (line: string) => logged.push(line);
  // The track that each layer shows now. Setting none removes the entry, so `fedWith` returns
  // undefined for it.
  const fed = new Map<string, unknown>();
  const captures = createLayerCaptures({
    setTrack: (id, track) => (track ? fed.set(id, track) : fed.delete(id)),
    setResting: () => {},
  });
  const onAir = createStore<ReturnType<OnAir['getState']>>({
    composition: emptyComposition(store.getState()),
    outgoing: [],
    sceneId: '',
  });
  const changeOnAir: ChangeOnAir = (edit) =>
    onAir.update((before) => ({ ...before, composition: edit(before.composition) }));
  const notices = createNotices(store);
  const layers = createCanvas({ store, previews: createCanvasPreviews(page), addLog, captures }).actions;
  const host = { bridge, openers: desktop.openers, heldFrame: () => undefined, isSaturated: () => false };
  const capture = createCapture({ ...host, store, page, captures, layers, onAir, changeOnAir, notices, addLog });
  return {
    ...computer,
    desktop,
    store,
    page,
    logged,
    actions: { ...layers, ...capture.actions, ...notices },
    lostToViewers: capture.lostToViewers,
    hiddenOnVero: capture.hiddenOnVero,
    onVero: () => onAir.getState().composition.screenShares,
    dispose: capture.dispose,
    layers: () => store.getState().cameraSources,
    notice: () => store.getState().noticeModal,
    /** The id of the camera, display or window whose track the layer's feed has. */
    fedWith: (layerId = '') => (fed.get(layerId) as TestTrack | undefined)?.camera.deviceId,
    // Puts the present canvas and scene on air, with nothing outgoing. What is held on air counts
    // in the next pass over the layers, which runs in a microtask.
    take: () => {
      const state = store.getState();
      onAir.update(() => ({ composition: cloneComposition(state), outgoing: [], sceneId: state.activeScene }));
    },
  };
};
