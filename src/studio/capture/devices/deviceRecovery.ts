/*
 * Tries to get a camera or microphone back by reopening it, and hands over to waiting when
 * something else holds it. `recoverDroppedDevice` retries with growing pauses while the device is
 * still listed. If it stays listed but does not open, `reportBusy` shows a notice and polls until
 * a probe succeeds; if it has left the list, `gone` is called. `polls` keeps one stop function per
 * kind, and `isDisposed` is checked after the waits, so that neither a notice nor a poll starts
 * once `dispose` has run.
 */
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { type Notices, openNotices, type Store, type StudioState, watch } from '../../runtime';
import { type DeviceKind, deviceBusyNotice, isRetryDeviceNotice } from './busyNotice';
import { pollUntilDeviceFree } from './pollUntilDeviceFree';

/**
 * Each pause precedes its attempt: the four attempts start about 400, 1600, 4100 and 9100 ms after
 * the drop, plus the time that earlier attempts took.
 */
const REOPEN_DELAYS_MS = [400, 1200, 2500, 5000];
const LISTED_AS = { camera: 'videoinput', microphone: 'audioinput' } as const;

type DroppedDevice = {
  /** Returns true if the device works again. */
  reopen: () => Promise<boolean>;
  stillWanted: () => boolean;
  /** Called when the device is no longer attached. */
  gone?: () => unknown;
};

const reopenWithBackoff = async ({ reopen, stillWanted }: DroppedDevice): Promise<boolean> => {
  for (const delay of REOPEN_DELAYS_MS) {
    await new Promise((goOn) => setTimeout(goOn, delay));
    if (!stillWanted()) return false;
    // A rejected `reopen` counts as one failed attempt, so the loop goes on to the next pause.
    if (await reopen().catch(() => false)) return true;
  }
  return false;
};

type Given = {
  store: Store<StudioState>;
  page: Window;
  host: VarNeloBridge['devices'];
  notices: Notices;
  addLog: (line: string) => void;
};

/** Brings back a camera or microphone that another program uses, or whose track has ended. */
export const createDeviceRecovery = ({ store, page, host, notices, addLog }: Given) => {
  const { mediaDevices } = page.navigator;
  const polls = new Map<DeviceKind, () => void>();
  let isDisposed = false;

  const findDevice = async (kind: DeviceKind, deviceId: string) =>
    (await mediaDevices.enumerateDevices()).find(
      (device) => device.kind === LISTED_AS[kind] && device.deviceId === deviceId,
    );
  // Leans towards "connected": without an id there is nothing to look up, and a failed listing
  // also gives true. So `gone` is called only after a list was read that lacks the device.
  const deviceStillConnected = async (kind: DeviceKind, deviceId: string): Promise<boolean> =>
    !deviceId || findDevice(kind, deviceId).then(Boolean, () => true);

  // Opens the device for a moment to see whether it can be had. `exact` makes the request fail
  // instead of settling for another device, and the tracks stop at once because the probe would
  // otherwise hold the device itself.
  const probeDeviceFree = async (kind: DeviceKind, deviceId: string): Promise<boolean> => {
    const wanted = deviceId ? { deviceId: { exact: deviceId } } : true;
    const stream = await mediaDevices
      .getUserMedia(kind === 'camera' ? { video: wanted } : { audio: wanted })
      .catch(() => undefined);
    for (const track of stream?.getTracks() ?? []) track.stop();
    return stream !== undefined;
  };

  const usersOf = async (kind: DeviceKind): Promise<string[]> => {
    const ask = kind === 'camera' ? host?.cameraUsers : host?.microphoneUsers;
    return (await ask?.().catch(() => undefined))?.users ?? [];
  };

  const reportBusy = async (kind: DeviceKind, deviceId: string, reopen: () => Promise<unknown>): Promise<void> => {
    const [users, device] = await Promise.all([usersOf(kind), findDevice(kind, deviceId).catch(() => undefined)]);
    if (isDisposed) return;
    const holders = users.join(', ') || 'another program (the system does not name it)';
    addLog(`[devices] the ${kind} is busy - in use by ${holders}; trying again by itself`);
    notices.showNoticeModal(deviceBusyNotice(kind, users, device?.label ?? ''));
    // Ends an earlier poll of this kind. From the `isDisposed` check to `polls.set` nothing is
    // awaited, so overlapping calls cannot leave two polls running.
    polls.get(kind)?.();
    const busyNotice = () => openNotices(store.getState()).find((notice) => isRetryDeviceNotice(notice, kind));
    // By closing the notice the operator gives up the camera. A microphone is wanted until it is back.
    let isWanted = true;
    const stopWatching = watch(store, busyNotice, (notice) => {
      if (kind === 'camera' && !notice) isWanted = false;
    });
    const stopPoll = pollUntilDeviceFree({
      page,
      kind,
      probe: () => probeDeviceFree(kind, deviceId),
      stillWanted: () => isWanted,
      onFree: () => {
        addLog(`[devices] the ${kind} is free - opening it`);
        // The watcher ends before the notice closes, since for a camera it takes a missing notice
        // as the operator giving up.
        stopWatching();
        notices.closeNoticeModal(busyNotice()?.title ?? '');
        reopen().catch(() => {});
      },
    });
    polls.set(kind, () => {
      stopWatching();
      stopPoll();
    });
  };

  const recoverDroppedDevice = async (kind: DeviceKind, deviceId: string, device: DroppedDevice): Promise<void> => {
    const stillWanted = () => !isDisposed && device.stillWanted();
    if (await deviceStillConnected(kind, deviceId)) {
      addLog(`[devices] the ${kind} dropped while still connected - opening it again`);
      if (await reopenWithBackoff({ ...device, stillWanted })) return addLog(`[devices] the ${kind} is back`);
      // `reopenWithBackoff` also returns false when the device is no longer wanted, which must not
      // lead to a busy notice.
      if (!stillWanted()) return;
      // The track of an unplugged device may end before the system removes it from its list.
      if (await deviceStillConnected(kind, deviceId)) return reportBusy(kind, deviceId, device.reopen);
    }
    if (!isDisposed) await device.gone?.();
  };

  return {
    reportBusy,
    recoverDroppedDevice,
    dispose: () => {
      isDisposed = true;
      for (const stopPoll of polls.values()) stopPoll();
    },
  };
};
export type DeviceRecovery = ReturnType<typeof createDeviceRecovery>;
