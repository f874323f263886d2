import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { type DeviceRecovery, isDeviceBusyError } from '../../capture';
import { type DeviceEntry, patch } from '../../runtime';
import { MICROPHONE_CHANNEL as MIC, UNITY_FADER } from '../channels';
import { deviceInput } from '../graph/soundInputs';
import { isFirstUseOfInput, microphoneConstraints, readAudioProcessingSettings } from './audioProcessing';
import type { Desk } from './desk';
import { describeAudioInputError, deviceIdOf, openAudioDevice, readFailure } from './openDevice';
import type { RouteGuard } from './routeGuard';

const DISCONNECTED = {
  title: 'Microphone Disconnected',
  text: 'Your active microphone was disconnected. Reconnect it or pick another microphone to continue.',
};
const DEFAULT_IS_TAKEN = {
  title: 'Microphone',
  text: 'Your default input is already in use as an Audio Interface / Loopback source. Pick a specific microphone so the microphone and loopback stay independent.',
};

/** A microphone that went away by itself. It comes back as the operator had left it, and never on air unasked. */
type Lost = { deviceId: string; wasUnmuted: boolean; isUnplugged?: boolean };

type Given = Desk & {
  guard: RouteGuard;
  recovery: Pick<DeviceRecovery, 'reportBusy' | 'recoverDroppedDevice'>;
  refreshDevices: () => Promise<void>;
  hostLog: VarNeloBridge['logs'];
};

export const createMicrophone = (given: Given) => {
  const { store, channels, inputs, storage, notices, addLog, guard, recovery } = given;
  let generation = 0;
  let lost: Lost | undefined;

  const openTrack = () => inputs.get(MIC)?.track;

  /** False when it was refused, or overtaken by a later wish. */
  const open = async (requested: string): Promise<boolean> => {
    if (guard.isClaimed(requested)) {
      guard.prevented(
        `mic->loopback:${requested}`,
        'the selected microphone device is already in use as a Loopback source, so the microphone was not (re)acquired from it. The current microphone track is unchanged.',
      );
      return false;
    }
    const mine = ++generation;
    const isCurrent = () => mine === generation && !given.ended.aborted;
    const constraints = microphoneConstraints(requested, readAudioProcessingSettings(storage));
    const track = await openAudioDevice(given.mediaDevices, constraints).catch((error) => {
      if (isCurrent()) throw error;
    });
    if (!track) return false;
    const deviceId = deviceIdOf(track) || requested;
    if (!isCurrent() || guard.isClaimed(deviceId)) {
      track.stop();
      if (!isCurrent()) return false;
      guard.prevented(
        `mic-acquired->loopback:${deviceId}`,
        'the default microphone resolved to a device already in use as a Loopback source, so it was not registered under the Microphone channel. Pick a specific microphone.',
      );
      notices.showNoticeModal(DEFAULT_IS_TAKEN);
      return false;
    }
    lost = undefined;
    // While it was away a scan has chosen another one, which the next start would open in its place.
    if (deviceId) patch(store, { selectedMicrophoneId: deviceId });
    const isNew = isFirstUseOfInput(storage, `mic:${deviceId || 'default'}`);
    channels.update(MIC, { error: undefined, ...(isNew && { gain: UNITY_FADER }) });
    inputs.set(MIC, deviceInput(track));
    track.addEventListener('ended', () => openTrack() === track && recover(deviceId));
    await given.refreshDevices();
    addLog('[audio] microphone input is armed');
    return true;
  };

  const reopen = async (wish: Lost): Promise<boolean> => {
    if (lost !== wish || !(await open(wish.deviceId))) return false;
    if (wish.wasUnmuted) channels.update(MIC, { muted: false });
    return true;
  };

  const lose = (deviceId: string): Lost => {
    lost = { deviceId, wasUnmuted: !channels.isMutedByHand(MIC) };
    channels.update(MIC, { muted: true });
    return lost;
  };

  const reportUnplugged = (wish: Lost) => {
    if (lost !== wish || wish.isUnplugged) return;
    wish.isUnplugged = true;
    channels.update(MIC, { error: DISCONNECTED.text });
    addLog('[devices] active microphone disconnected - releasing the audio source.');
    given.hostLog?.event?.('warn', 'device', 'active microphone disconnected - audio source released');
    notices.showNoticeModal(DISCONNECTED);
  };

  const recover = (deviceId: string) => {
    const wish = lose(deviceId);
    inputs.set(MIC, null);
    addLog('[audio] the microphone track ended - released; opening it again while it is still connected');
    void recovery.recoverDroppedDevice('microphone', deviceId, {
      reopen: () => reopen(wish),
      stillWanted: () => lost === wish && !wish.isUnplugged,
      gone: () => reportUnplugged(wish),
    });
  };

  const reportFailure = (error: unknown, wish: Lost) => {
    addLog(`[audio] ${readFailure(error).message || 'failed to start microphone'}`);
    if (!openTrack()) channels.update(MIC, { error: describeAudioInputError(error) });
    if (isDeviceBusyError(error)) void recovery.reportBusy('microphone', wish.deviceId, () => bringBack(wish));
  };
  const bringBack = (wish: Lost) => reopen(wish).catch((error) => reportFailure(error, wish));

  const isOpen = () => openTrack()?.readyState === 'live';
  const startMicrophone = (deviceId = store.getState().selectedMicrophoneId): Promise<boolean> =>
    open(deviceId).catch((error) => {
      reportFailure(error, lose(deviceId));
      return false;
    });

  return {
    isOpen,
    startMicrophone,
    /** Its meter moves before anybody is heard. A browser that would have to ask first is not made to. */
    openAtLaunch: async (permissions: Permissions | undefined): Promise<void> => {
      const permission = await permissions?.query({ name: 'microphone' }).catch(() => undefined);
      if ((permission && permission.state !== 'granted') || isOpen() || given.ended.aborted) return;
      addLog('[audio] opening the microphone at launch (the channel stays muted until turned on)');
      await startMicrophone();
    },
    stopMicrophone: () => {
      generation += 1;
      lost = undefined;
      inputs.set(MIC, null);
      addLog('[audio] microphone stopped');
    },
    followDevices: (microphones: readonly DeviceEntry[]) => {
      const isListed = (id: string) => id === '' || microphones.some(({ deviceId }) => deviceId === id);
      const track = openTrack();
      if (track && !isListed(deviceIdOf(track))) {
        lose(deviceIdOf(track));
        inputs.set(MIC, null);
      }
      if (!lost || openTrack()) return;
      if (!isListed(lost.deviceId)) return reportUnplugged(lost);
      if (!lost.isUnplugged) return;
      lost.isUnplugged = false;
      if (store.getState().noticeModal?.title === DISCONNECTED.title) notices.closeNoticeModal();
      void bringBack(lost);
    },
  };
};
export type Microphone = ReturnType<typeof createMicrophone>;
