import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import {
  chosenDevice,
  type DeviceEntry,
  type DeviceRecovery,
  findMicrophone,
  freeMicrophones,
  isDeviceBusyError,
  wantedMicrophone,
} from '../../capture';
import { type ChosenDevice, isAtWork, patch, type StudioState, watch } from '../../runtime';
import { MICROPHONE_CHANNEL as MIC, UNITY_FADER } from '../channels';
import { deviceInput } from '../graph/soundInputs';
import { isFirstUseOfInput, microphoneConstraints, readAudioProcessingSettings } from './audioProcessing';
import { bringBackDevice } from './bringBackDevice';
import type { InputTools } from './inputTools';
import { keepTrying } from './keepTrying';
import { describeAudioInputError, deviceIdOf, INPUT_STOPPED, openAsSetUp, readFailure } from './openDevice';
import { otherMicrophoneUsed } from './otherMicrophone';
import type { RouteGuard } from './routeGuard';

const DISCONNECTED = {
  title: 'Microphone Disconnected',
  text: 'Your active microphone was disconnected. Reconnect it or pick another microphone to continue.',
};
const OTHER_IS_USED = 'Another microphone is used';
const DEFAULT_IS_TAKEN = {
  title: 'Microphone',
  text: 'Your default input is already in use as an Audio Interface / Loopback source. Pick a specific microphone so the microphone and loopback stay independent.',
};

const TAKEN = 'This microphone is in use as another input. Choose another one in Settings > Devices.';

/**
 * A microphone that stopped by itself. Its channel keeps its settings, and gets back only this microphone. Without an
 * id, there has been none yet: the first one that appears is used.
 */
type Lost = ChosenDevice & { error: string; isAway?: boolean };

/** If the lost microphone only stood in for the chosen one, that one may take its place. */
const otherInPlaceOf = ({ deviceId, isAway }: Lost, state: StudioState): DeviceEntry | undefined => {
  if (!deviceId) return freeMicrophones(state)[0];
  return isAway && state.chosenMicrophone.deviceId ? wantedMicrophone(state) : undefined;
};

type Given = InputTools & {
  guard: RouteGuard;
  recovery: Pick<DeviceRecovery, 'reportBusy' | 'recoverDroppedDevice'>;
  refreshDevices: () => Promise<void>;
  hostLog: VarNeloBridge['logs'];
};

export const createMicrophone = (given: Given) => {
  const { store, channels, inputs, storage, notices, addLog, guard, recovery } = given;
  let generation = 0;
  let lost: Lost | undefined;
  let wantedBefore: string | undefined;

  const openTrack = () => inputs.get(MIC)?.track;

  /** While the chosen microphone is away, the device that is listed with its id is another one. */
  const deviceWithId = (deviceId: string): ChosenDevice => {
    const { microphones, chosenMicrophone } = store.getState();
    return chosenMicrophone.deviceId === deviceId ? chosenMicrophone : chosenDevice(microphones, deviceId);
  };
  const isAttached = (device: ChosenDevice): boolean =>
    findMicrophone(store.getState(), device)?.deviceId === device.deviceId;

  /** Another channel has the device. Without any microphone, the Mic says so and waits. */
  const refuse = (deviceId: string): false => {
    if (!openTrack()) lose(deviceId, isAttached(deviceWithId(deviceId)) ? TAKEN : DISCONNECTED.text).isAway = true;
    return false;
  };

  /** The microphone that viewers hear counts as chosen until the Studio closes, whatever the system's default is. */
  const keepForShow = () => {
    const state = store.getState();
    const device = deviceWithId(state.selectedMicrophoneId);
    if (isAtWork(state) && isOpen() && !state.chosenMicrophone.deviceId) patch(store, { chosenMicrophone: device });
  };

  /** Resolves to false if the device was refused, or a later request has replaced this one. */
  const open = async (requested: string): Promise<boolean> => {
    if (guard.isClaimed(requested)) {
      guard.prevented(
        `mic->loopback:${requested}`,
        'the selected microphone device is already in use as a Loopback source, so the microphone was not (re)acquired from it. The current microphone track is unchanged.',
      );
      return refuse(requested);
    }
    const mine = ++generation;
    const isCurrent = () => mine === generation && !given.ended.aborted;
    const constraintsNow = () => microphoneConstraints(requested, readAudioProcessingSettings(storage));
    const track = await openAsSetUp(given.mediaDevices, constraintsNow).catch((error) => {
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
      return refuse(requested);
    }
    lost = undefined;
    // While it was away, a scan may have selected another one, which the next start would open instead.
    if (deviceId) patch(store, { selectedMicrophoneId: deviceId });
    const isNew = isFirstUseOfInput(storage, `mic:${deviceId || 'default'}`);
    channels.update(MIC, { error: undefined, ...(isNew && { gain: UNITY_FADER }) });
    inputs.set(MIC, deviceInput(track));
    track.addEventListener('ended', () => openTrack() === track && onEnded(deviceId));
    await given.refreshDevices();
    keepForShow();
    addLog('[audio] microphone input is armed');
    return true;
  };

  /** Microphones that the operator has chosen and that are being opened. A retry must not cancel them. */
  let starting = 0;
  const reopen = async (wish: Lost): Promise<boolean> => {
    if (lost === wish && starting > 0) throw new Error('Another microphone is being opened.');
    // Another device may have got the id meanwhile.
    return lost === wish && (!wish.deviceId || isAttached(wish)) && open(wish.deviceId);
  };

  const tellState = () => channels.update(MIC, { error: lost?.error });

  const lose = (deviceId: string, error: string): Lost => {
    lost = { ...deviceWithId(deviceId), error };
    tellState();
    return lost;
  };

  const reportUnplugged = (wish: Lost) => {
    if (lost !== wish || wish.isAway) return;
    wish.isAway = true;
    wish.error = DISCONNECTED.text;
    tellState();
    addLog('[devices] active microphone disconnected - releasing the audio source.');
    given.hostLog?.event?.('warn', 'device', 'active microphone disconnected - audio source released');
    notices.showNoticeModal(DISCONNECTED);
  };

  const recover = (wish: Lost) =>
    bringBackDevice(recovery, {
      deviceId: wish.deviceId,
      reopen: () => reopen(wish),
      stillWanted: () => lost === wish && !wish.isAway && !given.ended.aborted,
      gone: () => {
        reportUnplugged(wish);
        // It may have come back while the browser was checking whether it is there.
        void given.refreshDevices();
      },
    });
  const bringBack = (wish: Lost) => reopen(wish).catch(() => recover(wish));

  const onEnded = (deviceId: string) => {
    const wish = lose(deviceId, INPUT_STOPPED);
    inputs.set(MIC, null);
    addLog('[audio] the microphone track ended - released; opening it again while it is still connected');
    void recover(wish);
  };

  /** Another notice may replace this one, so this keeps trying by itself. */
  const awaitBusy = async (wish: Lost) => {
    await recovery.reportBusy('microphone', wish.deviceId, () => bringBack(wish));
    await keepTrying(
      () => reopen(wish).catch(() => false),
      () => lost === wish && !wish.isAway && !given.ended.aborted,
    );
  };

  /** An open microphone stays. Otherwise the failed one is opened as soon as possible. */
  const reportFailure = (error: unknown, deviceId: string): false => {
    addLog(`[audio] ${readFailure(error).message || 'failed to start microphone'}`);
    if (openTrack()) return false;
    const wish = lose(deviceId, describeAudioInputError(error));
    if (isDeviceBusyError(error)) void awaitBusy(wish);
    else wish.isAway = true;
    return false;
  };

  const isOpen = () => openTrack()?.readyState === 'live';
  const startMicrophone = (deviceId = store.getState().selectedMicrophoneId): Promise<boolean> => {
    starting += 1;
    return open(deviceId)
      .catch((error) => reportFailure(error, deviceId))
      .finally(() => {
        starting -= 1;
      });
  };

  /**
   * While another microphone is open than the Mic should use, this changes to it as soon as the Mic is muted.
   */
  const followWanted = () => {
    const state = store.getState();
    const wanted = wantedMicrophone(state);
    const hasCome = wanted !== undefined && wanted.deviceId !== wantedBefore;
    wantedBefore = wanted?.deviceId;
    const isOther = wanted !== undefined && openTrack() !== undefined && state.selectedMicrophoneId !== wanted.deviceId;
    const isMuted = state.channels[MIC]?.muted === true;
    if (isOther && isMuted) void startMicrophone(wanted.deviceId);
    if (!isOther || isMuted) return notices.closeNoticeModal(OTHER_IS_USED);
    const text = otherMicrophoneUsed(state);
    // A dialog would cover the key that it asks for.
    if (hasCome && text) notices.showNoticeModal({ title: OTHER_IS_USED, text, isInCorner: true });
  };
  given.ended.addEventListener(
    'abort',
    watch(store, ({ channels }) => channels[MIC]?.muted, followWanted),
  );
  given.ended.addEventListener('abort', watch(store, isAtWork, keepForShow));

  return {
    isOpen,
    openDeviceId: (): string => (isOpen() ? deviceIdOf(openTrack() as MediaStreamTrack) : ''),
    startMicrophone,
    /** Updates the Mic of the open production. */
    tellState,
    /**
     * Opens the microphone at the start, muted, so that its meter moves. If the browser would have to ask for
     * permission, this resolves to false; the microphone then opens once the operator has allowed it elsewhere.
     */
    openAtLaunch: async (permissions: Permissions | undefined): Promise<boolean> => {
      const permission = await permissions?.query({ name: 'microphone' }).catch(() => undefined);
      if (permission && permission.state !== 'granted') return false;
      if (isOpen() || given.ended.aborted) return true;
      addLog('[audio] opening the microphone at launch (the channel stays muted until turned on)');
      await startMicrophone();
      return true;
    },
    stopMicrophone: () => {
      generation += 1;
      lost = undefined;
      inputs.set(MIC, null);
      addLog('[audio] microphone stopped');
    },
    /** An open microphone reports its own end. The list of devices only shows whether a lost one is back. */
    followDevices: () => {
      followWanted();
      if (!lost || openTrack()) return;
      const state = store.getState();
      const same = lost.deviceId ? findMicrophone(state, lost) : undefined;
      if (same) lost.deviceId = same.deviceId;
      const found = same ?? otherInPlaceOf(lost, state);
      if (!found) return reportUnplugged(lost);
      if (!lost.isAway) return;
      lost.isAway = false;
      notices.closeNoticeModal(DISCONNECTED.title);
      if (same) return void bringBack(lost);
      // Nobody expects to be heard through another microphone, so it starts muted. The lost one is given up: the next
      // scan may come before this one is open, and must not report it again.
      lost = undefined;
      channels.update(MIC, { muted: true });
      void startMicrophone(found.deviceId);
    },
  };
};
export type Microphone = ReturnType<typeof createMicrophone>;
