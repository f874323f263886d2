import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { watch } from '../../../store';
import { isAtWork, type Notices, type Store, type StudioState } from '../../runtime';
import { type CanvasActions, type CopiedCamera, canvasesOf } from '../../scenes';
import { isDeviceBusyError } from '../devices/busyNotice';
import type { Devices } from '../devices/createDevices';
import type { DeviceRecovery } from '../devices/deviceRecovery';
import type { OnAir } from '../heldLayers';
import type { LayerCaptures } from '../layerCaptures';
import type { Relink, RelinkTarget } from '../relink';
import { createCameraRestore } from '../restore/restoreCameras';
import { type CameraCapture, createCameraDevices } from './cameraDevices';
import { createCameraSlots } from './cameraSlots';
import { cameraUnavailableNotice, failureMessage } from './cameraTexts';
import { createLostCameras } from './lostCameras';

type Given = {
  store: Store<StudioState>;
  page: Pick<Window, 'addEventListener' | 'removeEventListener'>;
  mediaDevices: MediaDevices;
  hostLog: VarNeloBridge['logs'];
  onAir: OnAir;
  captures: LayerCaptures;
  layers: CanvasActions;
  devices: Devices;
  recovery: DeviceRecovery;
  relink: Relink;
  notices: Notices;
  addLog: (line: string) => void;
};

type Wish = { deviceId: string; label: string | undefined; copied: CopiedCamera | undefined; sceneId: string };

/** Opens cameras for new layers, and brings the cameras of existing layers back. */
export const createCameras = (given: Given) => {
  const { store, page, mediaDevices, captures, layers, devices, recovery, relink, notices, addLog } = given;
  const cameraDevices = createCameraDevices({
    mediaDevices,
    captures,
    quality: () => store.getState().quality,
    portOf: (deviceId) => store.getState().cameras.find((camera) => camera.deviceId === deviceId)?.port,
    onEnded: (capture) => lost.recoverDroppedCamera(capture),
  });
  const slots = createCameraSlots(given);
  const restore = createCameraRestore({ ...given, slots, cameraDevices });
  const lost = createLostCameras({
    ...given,
    slots,
    cameraDevices,
    refreshDevices: devices.refreshDevices,
    waitForBusy: restore.waitForBusy,
  });

  /** The layer may be in a scene that is not on the canvas. */
  const findCamera = (id: string | undefined) =>
    canvasesOf(store.getState())
      .flatMap(({ cameraSources }) => cameraSources)
      .find((camera) => camera.id === id);

  const place = ({ copied, sceneId }: Wish, capture: CameraCapture, target: RelinkTarget | undefined) => {
    const slot = findCamera(target?.slotId);
    // A busy camera may take minutes, and by then another scene may be on the canvas or on air.
    if (!slot && store.getState().activeScene !== sceneId)
      return notices.showNoticeModal({
        title: 'Camera not added',
        text: `“${capture.camera.deviceLabel ?? 'Your camera'}” is ready, but you have changed the scene since. Add it again where you want it.`,
      });
    const id = slot?.id ?? layers.addCameraSource({ ...capture.camera, copied });
    slots.fill(slot ? slots.waitingWith(slot) : [id], capture);
    const users = captures.layersOf(capture).length;
    addLog(`[camera] ${findCamera(id)?.name} added (deviceId=${capture.camera.deviceId}, shared instances=${users})`);
    if (target) relink.reportRelinked(target, { isSlotGone: !slot });
  };

  const open = async (wish: Wish, target: RelinkTarget | undefined): Promise<void> => {
    try {
      await cameraDevices.openCamera(wish, (capture) => place(wish, capture, target));
    } catch (error) {
      addLog(`[camera] could not open the selected camera: ${failureMessage(error)}`);
      if (isDeviceBusyError(error)) return recovery.reportBusy('camera', wish.deviceId, () => open(wish, target));
      return notices.showNoticeModal(cameraUnavailableNotice(error));
    }
    // Browsers reveal the names of devices only after one has been opened.
    void devices.refreshDevices();
  };
  /** Without an id, adds the system's default camera. A copy needs the camera with the same id and label. */
  const addCamera = (deviceId = '', copied?: CopiedCamera & { deviceLabel?: string }) =>
    open(
      { deviceId, copied, label: copied?.deviceLabel, sceneId: store.getState().activeScene },
      relink.takePendingRelink('camera'),
    );

  // Changing the size may interrupt the picture, so it waits until the show is over.
  const stopFollowingQuality = watch(
    store,
    (state) => !isAtWork(state) && `${state.quality.resolution} ${state.quality.orientation} ${state.quality.fps}`,
    (size) => size && void cameraDevices.followQuality(),
  );
  const leaveScans = devices.onScanned(({ cameras }) => {
    lost.noticeUnplugged(cameras);
    slots.describe();
    void restore.retryAll().then(lost.closeOutdatedNotice);
  });

  // The browser lists a virtual camera only while its program feeds it, and reports nothing when that begins.
  const lookForMissing = () => {
    if (slots.empty().length > 0) void devices.refreshDevices();
  };
  page.addEventListener('focus', lookForMissing);

  return {
    /** Call this when the layers on the canvas or on Vero have changed. */
    followLayers: () => {
      slots.describe();
      lost.closeOutdatedNotice();
      void restore.restoreNew();
    },
    actions: { addCamera },
    dispose: () => {
      page.removeEventListener('focus', lookForMissing);
      leaveScans();
      stopFollowingQuality();
      restore.dispose();
      cameraDevices.dispose();
    },
  };
};
