import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { Notices } from '../../runtime';
import type { OpenedCamera } from '../../scenes';
import type { DeviceRecovery } from '../devices/deviceRecovery';
import type { LayerCaptures } from '../layerCaptures';
import { isSameCamera } from '../restore/matchCameras';
import type { DeviceEntry } from '../state';
import type { CameraCapture, CameraDevices } from './cameraDevices';
import type { CameraSlots } from './cameraSlots';
import {
  absenceFrom,
  CAMERAS_REFUSED_NOTICE,
  type CameraTrouble,
  cameraDisconnectedNotice,
  failureMessage,
} from './cameraTexts';

type Given = {
  hostLog: VarNeloBridge['logs'];
  captures: LayerCaptures;
  slots: CameraSlots;
  cameraDevices: CameraDevices;
  recovery: Pick<DeviceRecovery, 'recoverDroppedDevice'>;
  refreshDevices: () => Promise<void>;
  /** Lets the layers wait until another program releases the camera. */
  waitForBusy: (slotIds: readonly string[], deviceId: string) => void;
  notices: Notices;
  addLog: (line: string) => void;
};

/** Handles cameras that stop or are unplugged. Their layers stay until the operator deletes them. */
export const createLostCameras = (given: Given) => {
  const { hostLog, captures, slots, cameraDevices, recovery, notices, addLog } = given;
  /** The latest capture that each layer has lost. */
  const lastDropped = new Map<string, CameraCapture>();
  let told: { title: string; slotIds: string[] } | undefined;

  const stillDropped = (ids: readonly string[]) => ids.filter((id) => slots.troubleOf(id) === 'dropped');

  const reportGone = (slotIds: readonly string[], trouble: CameraTrouble) => {
    slots.vacate(slotIds, trouble);
    addLog('[devices] active camera disconnected - stopping the camera source.');
    hostLog?.event?.('warn', 'device', 'active camera disconnected - camera source stopped');
    // A camera that was unplugged a moment ago is named again. One that has been away since the start is not.
    const lostIds = [...(told?.slotIds ?? []), ...slotIds];
    const gone = slots.all().filter(({ id }) => lostIds.includes(id) && slots.troubleOf(id) === trouble);
    const notice = trouble === 'refused' ? CAMERAS_REFUSED_NOTICE : cameraDisconnectedNotice(gone, slots.nameOf);
    notices.showNoticeModal(notice);
    told = { title: notice.title, slotIds: gone.map(({ id }) => id) };
  };

  const suspend = (capture: CameraCapture): string[] => {
    const ids = captures.layersOf(capture);
    slots.vacate(ids, 'dropped');
    return ids;
  };

  const resume = async (ids: readonly string[]): Promise<boolean> => {
    const waiting = () => slots.empty().filter(({ id }) => ids.includes(id));
    // Another camera may have got the id meanwhile.
    await given.refreshDevices();
    const [found] = slots.match(waiting());
    if (!found) return false;
    try {
      await cameraDevices.openCamera(found.device, (capture) =>
        slots.fill(
          waiting().map(({ id }) => id),
          capture,
        ),
      );
      return true;
    } catch (error) {
      for (const { id } of waiting()) addLog(`[camera] could not reopen camera ${id}: ${failureMessage(error)}`);
      return false;
    }
  };

  return {
    recoverDroppedCamera: async (capture: CameraCapture) => {
      const { deviceId } = capture.camera;
      const ids = suspend(capture);
      for (const id of ids) lastDropped.set(id, capture);
      await recovery.recoverDroppedDevice('camera', deviceId, {
        reopen: () => resume(ids),
        stillWanted: () => stillDropped(ids).length > 0,
        gone: given.refreshDevices,
      });
      // If the camera has dropped again since, the newer recovery handles it.
      const own = ids.filter((id) => lastDropped.get(id) === capture);
      for (const id of own) lastDropped.delete(id);
      if (stillDropped(own).length > 0) given.waitForBusy(stillDropped(own), deviceId);
    },
    /** Call this after each scan of the devices. */
    noticeUnplugged: (cameras: readonly DeviceEntry[]) => {
      const isListed = (camera: OpenedCamera) =>
        cameras.some((device) => {
          const hasMoved = device.port && camera.devicePort && device.port !== camera.devicePort;
          return isSameCamera(camera, device) && !hasMoved;
        });
      const unplugged = cameraDevices.openCameras().filter(({ camera }) => !isListed(camera));
      const suspended = unplugged.flatMap(suspend);
      const empty = slots.empty().map(({ id }) => id);
      const attached = slots.match(slots.empty()).map(({ slotId }) => slotId);
      // These are back under another id. Nothing else opens them again, since their tracks have not ended by themselves.
      slots.vacate(
        suspended.filter((id) => attached.includes(id)),
        'missing',
      );
      const gone = stillDropped(empty.filter((id) => !attached.includes(id)));
      if (gone.length > 0) reportGone(gone, absenceFrom(cameras));
    },
    /** Closes the notice once each of its layers has its camera back or was deleted. */
    closeOutdatedNotice: () => {
      if (!told || told.slotIds.some((id) => slots.troubleOf(id) !== undefined)) return;
      notices.closeNoticeModal(told.title);
      told = undefined;
    },
  };
};
