import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { SourceFilter } from '../../filters';
import type { Notices, Store, StudioState } from '../../runtime';
import type { CanvasActions } from '../../scenes';
import { isDeviceBusyError } from '../devices/busyNotice';
import type { Devices } from '../devices/createDevices';
import type { DeviceRecovery } from '../devices/deviceRecovery';
import type { OnAir } from '../heldLayers';
import type { LayerCaptures } from '../layerCaptures';
import type { Relink, RelinkTarget } from '../relink';
import { createCameraRestore } from '../restore/restoreCameras';
import { type CameraCapture, createCameraDevices, NoVideoTrackError } from './cameraDevices';
import { createCameraSlots } from './cameraSlots';
import { cameraUnavailableNotice, failureMessage } from './cameraTexts';
import { createLostCameras } from './lostCameras';

type Given = {
  store: Store<StudioState>;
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

/** Opens cameras for their layers, and keeps those layers filled. */
export const createCameras = (given: Given) => {
  const { store, mediaDevices, captures, layers, devices, recovery, relink, notices, addLog } = given;
  const cameraDevices = createCameraDevices({
    mediaDevices,
    captures,
    quality: () => store.getState().quality,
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

  const findCamera = (id: string | undefined) => store.getState().cameraSources.find((camera) => camera.id === id);

  const place = (capture: CameraCapture, filters: SourceFilter[], target: RelinkTarget | undefined) => {
    const slot = findCamera(target?.slotId);
    const id = slot?.id ?? layers.addCameraSource({ ...capture.camera, ...(filters.length > 0 && { filters }) });
    slots.fill([id], capture);
    const users = captures.layersOf(capture).length;
    addLog(`[camera] ${findCamera(id)?.name} added (deviceId=${capture.camera.deviceId}, shared instances=${users})`);
    if (target) relink.reportRelinked(target, { isSlotGone: !slot });
  };

  const open = async (deviceId: string, filters: SourceFilter[], target: RelinkTarget | undefined): Promise<void> => {
    try {
      await cameraDevices.openCamera({ deviceId, isExact: false }, (capture) => place(capture, filters, target));
    } catch (error) {
      if (error instanceof NoVideoTrackError) return addLog('[camera] the selected camera produced no video track.');
      addLog(`[camera] could not open the selected camera: ${failureMessage(error)}`);
      if (isDeviceBusyError(error))
        return recovery.reportBusy('camera', deviceId, () => open(deviceId, filters, target));
      return notices.showNoticeModal(cameraUnavailableNotice(error));
    }
    // Devices tell their names only once one of them has been opened.
    void devices.refreshDevices();
  };
  /** Without an id, the system's default camera. */
  const addCamera = (deviceId = '', filters: SourceFilter[] = []) =>
    open(deviceId, filters, relink.takePendingRelink('camera'));

  const leaveScans = devices.onScanned(({ cameras }) => {
    lost.noticeUnplugged(cameras);
    slots.noteNeighbours();
    void restore.retryAll().then(lost.closeOutdatedNotice);
  });

  return {
    /** The canvas or Vero has other layers now. */
    followLayers: () => {
      slots.describeOnCanvas();
      lost.closeOutdatedNotice();
      void restore.restoreNew();
    },
    actions: { addCamera },
    dispose: () => {
      leaveScans();
      restore.dispose();
      cameraDevices.dispose();
    },
  };
};
