import type { Notices, Store, StudioState } from '../../runtime';
import type { CameraDevices } from '../cameras/cameraDevices';
import type { CameraSlots } from '../cameras/cameraSlots';
import { absenceFrom, type CameraTrouble, cameraUnavailableNotice, failureMessage } from '../cameras/cameraTexts';
import { isDeviceBusyError } from '../devices/busyNotice';
import type { DeviceRecovery } from '../devices/deviceRecovery';
import { BUSY_POLL_MS } from '../devices/pollUntilDeviceFree';
import type { DeviceEntry } from '../state';
import { quotedNames } from './logNames';
import type { CameraMatch } from './matchCameras';

type Given = {
  store: Store<StudioState>;
  slots: CameraSlots;
  cameraDevices: CameraDevices;
  recovery: Pick<DeviceRecovery, 'reportBusy'>;
  notices: Notices;
  addLog: (line: string) => void;
};

/** Finds the camera of each empty layer in all scenes, so that it is open before the layer is seen. */
export const createCameraRestore = ({ store, slots, cameraDevices, recovery, notices, addLog }: Given) => {
  const opening = new Set<string>();
  /** Troubles that the operator knows, by device. They are not reported again when a scene returns. */
  const told = new Map<string, CameraTrouble>();
  let busyTimer: ReturnType<typeof setTimeout> | undefined;
  let isDisposed = false;

  /** Reports each trouble once, not at every attempt. */
  const noteFailure = (slotIds: readonly string[], { deviceId }: DeviceEntry, error: unknown) => {
    const trouble = isDeviceBusyError(error) ? 'busy' : 'failed';
    slots.vacate(slotIds, trouble);
    if (trouble === 'busy') retryBusyLater();
    if (told.get(deviceId) === trouble) return;
    told.set(deviceId, trouble);
    addLog(`[camera] could not reopen camera ${slotIds.join(', ')}: ${failureMessage(error)}`);
    addLog('[restore] a saved camera could not be reopened and waits to be reconnected');
    if (trouble === 'busy') void recovery.reportBusy('camera', deviceId, retryBusy);
    else notices.showNoticeModal(cameraUnavailableNotice(error));
  };

  /** Opens a camera for all the layers that were matched with it. */
  const reopen = async (device: DeviceEntry, matches: readonly CameraMatch[]) => {
    const stillEmpty = () => {
      const empty = slots.empty().map(({ id }) => id);
      return matches.filter(({ slotId }) => empty.includes(slotId));
    };
    const idsOf = (some: readonly CameraMatch[]) => some.map(({ slotId }) => slotId);
    for (const id of idsOf(matches)) opening.add(id);
    try {
      await cameraDevices.openCamera(device, (capture) => {
        told.delete(device.deviceId);
        // A layer may have been deleted or filled meanwhile.
        const filled = stillEmpty();
        slots.fill(idsOf(filled), capture);
        for (const { matchedBy } of filled) addLog(`[restore] reopened a saved camera (matched by ${matchedBy})`);
      });
    } catch (error) {
      const waiting = idsOf(stillEmpty());
      if (!isDisposed && waiting.length > 0) noteFailure(waiting, device, error);
    } finally {
      for (const id of idsOf(matches)) opening.delete(id);
    }
  };

  const restore = async (isDue: (slotId: string) => boolean) => {
    const { devicesReady, cameras } = store.getState();
    if (!devicesReady || isDisposed) return;
    const due = slots
      .empty()
      .filter((slot) => (slot.deviceId || slot.deviceLabel) && !opening.has(slot.id) && isDue(slot.id))
      .filter((slot) => !slots.waitsForChoice(slot));
    const matches = slots.match(due);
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
    const wanted = [...new Set(matches.map(({ device }) => device))];
    await Promise.all(
      wanted.map((device) =>
        reopen(
          device,
          matches.filter((match) => match.device === device),
        ),
      ),
    );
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
