import type { CameraSource } from '../../composition';
import type { Notices, Store, StudioState } from '../../runtime';
import type { CameraDevices } from '../cameras/cameraDevices';
import type { CameraSlots } from '../cameras/cameraSlots';
import { absenceFrom, type CameraTrouble, cameraUnavailableNotice, failureMessage } from '../cameras/cameraTexts';
import { isDeviceBusyError } from '../devices/busyNotice';
import type { DeviceRecovery } from '../devices/deviceRecovery';
import { BUSY_POLL_MS } from '../devices/pollUntilDeviceFree';
import type { DeviceEntry } from '../state';
import { quotedNames } from './logNames';
import { type CameraMatch, matchCamerasToDevices } from './matchCameras';

type Given = {
  store: Store<StudioState>;
  slots: CameraSlots;
  cameraDevices: CameraDevices;
  recovery: Pick<DeviceRecovery, 'reportBusy'>;
  notices: Notices;
  addLog: (line: string) => void;
};

/** Finds the camera of each empty layer: after a start, a change of the scene, or when a device appears. */
export const createCameraRestore = ({ store, slots, cameraDevices, recovery, notices, addLog }: Given) => {
  const opening = new Set<string>();
  /** Troubles that the operator knows, by device. They are not reported again when a scene returns. */
  const told = new Map<string, CameraTrouble>();
  let busyTimer: ReturnType<typeof setTimeout> | undefined;
  let isDisposed = false;

  const isEmpty = (slotId: string) => slots.empty().some(({ id }) => id === slotId);

  const matchOf = (slot: CameraSource, devices: readonly DeviceEntry[]): CameraMatch | undefined => {
    const candidates = devices.filter((device) => !slots.isOtherDevice(slot, device));
    return matchCamerasToDevices([slot], candidates)[0];
  };

  /** Reports each trouble once, not at every attempt. */
  const noteFailure = ({ slotId, device: { deviceId } }: CameraMatch, error: unknown) => {
    const trouble = isDeviceBusyError(error) ? 'busy' : 'failed';
    slots.vacate([slotId], trouble);
    if (trouble === 'busy') retryBusyLater();
    if (told.get(deviceId) === trouble) return;
    told.set(deviceId, trouble);
    addLog(`[camera] could not reopen camera ${slotId}: ${failureMessage(error)}`);
    addLog('[restore] a saved camera could not be reopened and waits to be reconnected');
    if (trouble === 'busy') void recovery.reportBusy('camera', deviceId, retryBusy);
    else notices.showNoticeModal(cameraUnavailableNotice(error));
  };

  const reopen = async (match: CameraMatch) => {
    const { slotId, device, matchedBy } = match;
    opening.add(slotId);
    try {
      await cameraDevices.openCamera(device, (capture) => {
        told.delete(device.deviceId);
        // The layer may have been deleted or filled meanwhile.
        if (!isEmpty(slotId)) return;
        slots.fill([slotId], capture);
        addLog(`[restore] reopened a saved camera (matched by ${matchedBy})`);
      });
    } catch (error) {
      if (!isDisposed && isEmpty(slotId)) noteFailure(match, error);
    } finally {
      opening.delete(slotId);
    }
  };

  const restore = async (isDue: (slotId: string) => boolean) => {
    const { devicesReady, cameras } = store.getState();
    if (!devicesReady || isDisposed) return;
    const due = slots
      .empty()
      .filter((slot) => (slot.deviceId || slot.deviceLabel) && !opening.has(slot.id) && isDue(slot.id))
      .filter((slot) => !slots.waitsForChoice(slot));
    const matches = due.flatMap((slot) => matchOf(slot, cameras) ?? []);
    const absence = absenceFrom(cameras);
    const unknown = due.filter(
      ({ id }) => !matches.some(({ slotId }) => slotId === id) && slots.troubleOf(id) !== absence,
    );
    if (unknown.length > 0) {
      slots.vacate(
        unknown.map(({ id }) => id),
        absence,
      );
      const saved = quotedNames(unknown.map(({ deviceLabel }) => deviceLabel));
      const attached = quotedNames(cameras.map(({ label }) => label));
      addLog(
        `[restore] ${unknown.length} camera(s) could not be identified and wait to be reconnected - saved ${saved}; attached ${attached}`,
      );
    }
    await Promise.all(matches.map(reopen));
  };

  const retryBusy = () => restore((id) => slots.troubleOf(id) === 'busy');
  /** Retries even after the operator has closed the notice. */
  const retryBusyLater = () => {
    clearTimeout(busyTimer);
    busyTimer = setTimeout(retryBusy, BUSY_POLL_MS);
  };

  return {
    restoreNew: () => restore((id) => slots.troubleOf(id) === undefined),
    /** Leaves out cameras that have just dropped, which are already being opened again. */
    retryAll: () => restore((id) => slots.troubleOf(id) !== 'dropped'),
    /** For a busy camera that the operator already knows about. */
    waitForBusy: (slotIds: readonly string[], deviceId: string) => {
      told.set(deviceId, 'busy');
      slots.vacate(slotIds, 'busy');
      retryBusyLater();
    },
    dispose: () => {
      isDisposed = true;
      clearTimeout(busyTimer);
    },
  };
};
