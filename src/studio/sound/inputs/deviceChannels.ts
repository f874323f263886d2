import type { DeviceEntry } from '../../capture';
import { patch, savePreferredAudioInterfaceId } from '../../runtime';
import {
  AUDIO_INTERFACE_CHANNEL,
  COMPUTER_SOUND_CHANNEL,
  createMixerChannelRecord,
  freeChannelName,
  isAudioInputAlreadyAdded,
  SYSTEM_AUDIO_CHANNEL,
} from '../channels';
import { deviceInput } from '../graph/soundInputs';
import { isFirstUseOfInput, microphoneConstraints, readAudioProcessingSettings } from './audioProcessing';
import { bringBackDevice, type Recovery } from './bringBackDevice';
import type { Desk } from './desk';
import {
  describeAudioInputError,
  deviceIdOf,
  findDevice,
  formatOf,
  INPUT_STOPPED,
  NO_TRACK,
  openAudioDevice,
  readFailure,
} from './openDevice';
import type { RouteGuard } from './routeGuard';

const MANUAL_GAIN = 70;
const INTERFACE_GAIN = 80;
const FIRST_INTERFACE_GAIN = 67;
const LOOPBACK_TITLE = 'Audio Interface / Loopback';

type Capture = (deviceId: string) => Promise<MediaStreamTrack>;
type Binding = {
  deviceId: string;
  groupId: string | undefined;
  capture: Capture;
  /** It has stopped, is still attached, and is being opened again. */
  isComingBack?: boolean;
};

type Given = Desk & { guard: RouteGuard; recovery: Recovery; refreshDevices: () => Promise<void> };

/** The inputs that the operator adds beside the microphone. One that is unplugged keeps its channel and comes back. */
export const createDeviceChannels = ({ guard, recovery, refreshDevices, ...desk }: Given) => {
  const { store, channels, inputs, storage, notices, addLog } = desk;
  const bindings = new Map<string, Binding>();
  let interfaceGeneration = 0;

  const captureForSpeech: Capture = (deviceId) =>
    openAudioDevice(desk.mediaDevices, microphoneConstraints(deviceId, readAudioProcessingSettings(storage)));

  // A page that takes over a broadcast begins with the channels of the one before it, which only miss their devices.
  for (const [name, { type, sourceId = '' }] of Object.entries(store.getState().channels)) {
    const capture = { 'manual-external': captureForSpeech, 'audio-interface': guard.captureLoopbackInput }[type ?? ''];
    const deviceId = sourceId === name ? '' : sourceId;
    if (!capture || !deviceId) continue;
    bindings.set(name, { deviceId, groupId: undefined, capture });
    guard.claims.set(name, deviceId);
  }

  /** A device must not take a name that a built-in channel comes to claim later. */
  const nameFor = (label: string) =>
    freeChannelName(
      label,
      (name) => channels.get(name) !== undefined || name === COMPUTER_SOUND_CHANNEL || name === SYSTEM_AUDIO_CHANNEL,
    );

  const isLost = (name: string, binding: Binding) => bindings.get(name) === binding && !inputs.get(name);

  const lose = (name: string, binding: Binding) => {
    channels.update(name, { connected: false, error: INPUT_STOPPED });
    inputs.set(name, null);
    addLog(`[loopback] "${name}" device disconnected - channel kept; will reconnect when the device returns.`);
    void recover(name, binding, binding.deviceId);
  };

  const recover = async (name: string, binding: Binding, deviceId: string) => {
    binding.isComingBack = true;
    await bringBackDevice(recovery, {
      deviceId,
      reopen: () => reconnect(name, binding, deviceId),
      stillWanted: () => isLost(name, binding) && binding.isComingBack === true && !desk.ended.aborted,
      gone: () => {
        binding.isComingBack = false;
        // It may have come back while the browser was asked whether it is there.
        void refreshDevices();
      },
    });
    binding.isComingBack = false;
  };

  /** It is listed again. */
  const welcome = async (name: string, binding: Binding, deviceId: string) => {
    binding.isComingBack = true;
    const isBack = await reconnect(name, binding, deviceId);
    binding.isComingBack = false;
    if (!isBack) await recover(name, binding, deviceId);
  };

  const bind = (name: string, track: MediaStreamTrack, deviceId: string, capture: Capture) => {
    if (desk.ended.aborted) return track.stop();
    const groupId = store.getState().microphones.find((device) => device.deviceId === deviceId)?.groupId;
    const binding = { deviceId, groupId, capture };
    bindings.set(name, binding);
    guard.claims.set(name, deviceId);
    channels.update(name, { sourceId: deviceId || name, connected: true, error: undefined });
    inputs.set(name, deviceInput(track));
    track.addEventListener('ended', () => inputs.get(name)?.track === track && lose(name, binding));
  };

  const forget = (name: string) => {
    if (name === AUDIO_INTERFACE_CHANNEL) interfaceGeneration += 1;
    if (bindings.delete(name)) guard.claims.delete(name);
  };

  const isInTheMix = (deviceId: string) =>
    guard.isMicrophone(deviceId) ||
    Object.values(store.getState().channels).some(({ sourceId, connected }) => connected && sourceId === deviceId);

  /** True when nothing is left to try. */
  const reconnect = async (name: string, binding: Binding, deviceId: string): Promise<boolean> => {
    try {
      const track = await binding.capture(deviceId);
      if (isLost(name, binding) && !isInTheMix(deviceId)) bind(name, track, deviceId, binding.capture);
      else track.stop();
      addLog(`[loopback] "${name}" reconnected.`);
      return true;
    } catch (failure) {
      const error = describeAudioInputError(failure);
      if (channels.get(name)?.error !== error) addLog(`[loopback] "${name}" reconnect failed: ${error}`);
      if (isLost(name, binding)) channels.update(name, { error });
      return false;
    }
  };

  const addManualAudioInput = async (deviceId: string, label = ''): Promise<void> => {
    const quoted = `"${label || deviceId}"`;
    const refusesDouble = () => {
      const state = store.getState();
      const isAdded = isAudioInputAlreadyAdded(state.channels, deviceId, state.selectedMicrophoneId);
      // The microphone that is open is not always the one that is chosen.
      if (!isAdded && !guard.isMicrophone(deviceId)) return false;
      addLog(`[audio] ${quoted} is already in the mix.`);
      notices.showNoticeModal({
        title: 'Already added',
        text: `“${label || 'That input'}” is already a mixer channel. The same audio source can only be added once.`,
      });
      return true;
    };
    if (refusesDouble()) return;
    const track = await captureForSpeech(deviceId).catch((error) => {
      const [text, title] = [describeAudioInputError(error), 'Could not add audio input'];
      if (text === NO_TRACK) addLog('[audio] the selected input produced no audio track.');
      else addLog(`[audio] failed to add input ${quoted}: ${text} (${readFailure(error).name || 'error'})`);
      notices.showNoticeModal({ title, text: text === NO_TRACK ? `${text} Pick a different device.` : text });
    });
    if (!track) return;
    if (refusesDouble()) return track.stop();
    addLog(
      `[audio:add] input ${quoted} → trackId=${track.id} label="${track.label}" requestedDeviceId=${deviceId || '(default)'} actualDeviceId=${deviceIdOf(track) || '?'} readyState=${track.readyState}`,
    );
    const name = nameFor(label || 'Audio Input');
    channels.put(name, createMixerChannelRecord({ type: 'manual-external', gain: MANUAL_GAIN, ownership: 'mixer' }));
    bind(name, track, deviceId, captureForSpeech);
    const { sides, rate } = formatOf(track);
    addLog(`[audio] audio input "${name}" added to the mix (${sides}, ${rate} Hz).`);
  };

  const addLoopbackSource = async (deviceId: string, label = ''): Promise<void> => {
    const refuse = (text: string) => {
      addLog(`[loopback] ${text}`);
      notices.showNoticeModal({ title: LOOPBACK_TITLE, text });
    };
    const refusesDouble = () => {
      if (isInTheMix(deviceId)) addLog('[loopback] that audio interface input is already in the mix.');
      return isInTheMix(deviceId);
    };
    if (guard.isMicrophone(deviceId)) {
      return refuse(
        'That device is already your Microphone. Pick a different Audio Interface / Loopback input so the microphone and interface stay independent.',
      );
    }
    if (refusesDouble()) return;
    const track = await guard.captureLoopbackInput(deviceId).catch((error) => refuse(describeAudioInputError(error)));
    if (!track) return;
    if (refusesDouble()) return track.stop();
    const name = nameFor(label.trim() || AUDIO_INTERFACE_CHANNEL);
    const isNew = isFirstUseOfInput(storage, `audio-interface:${deviceId || 'default'}`);
    const gain = isNew ? FIRST_INTERFACE_GAIN : INTERFACE_GAIN;
    channels.put(name, createMixerChannelRecord({ type: 'audio-interface', gain }));
    bind(name, track, deviceId, guard.captureLoopbackInput);
    const { sides, rate } = formatOf(track);
    addLog(
      `[loopback] "${name}" added - ${sides}, ${rate} Hz. Local monitoring is off (you already hear it through the interface).`,
    );
  };

  const acquireAudioInterface = async (deviceId: string): Promise<void> => {
    if (guard.isMicrophone(deviceId)) {
      addLog('[audio-interface] that device is your Microphone - pick a different Audio Interface input.');
      return patch(store, { audioInterfaceUnavailable: true });
    }
    const mine = ++interfaceGeneration;
    const track = await guard.captureLoopbackInput(deviceId).catch((error) => {
      const text = describeAudioInputError(error);
      addLog(`[audio-interface] could not acquire ${deviceId}: ${text}`);
      patch(store, { audioInterfaceUnavailable: true });
      notices.showNoticeModal({ title: 'Audio Interface unavailable', text: `${text} Please choose another device.` });
    });
    if (!track) return;
    if (mine !== interfaceGeneration) return track.stop();
    const known = channels.get(AUDIO_INTERFACE_CHANNEL);
    const channel = createMixerChannelRecord({ gain: INTERFACE_GAIN, ...known, type: 'audio-interface' });
    channels.put(AUDIO_INTERFACE_CHANNEL, channel);
    bind(AUDIO_INTERFACE_CHANNEL, track, deviceId, guard.captureLoopbackInput);
    patch(store, { audioInterfaceUnavailable: false });
    const returned = deviceIdOf(track);
    addLog(
      `[audio-interface] switched → deviceId=${deviceId} returnedDeviceId=${returned || '?'} trackId=${track.id} match=${returned === deviceId} (attach-before-detach, single channel + route).`,
    );
  };

  const isInterfaceOn = () => inputs.get(AUDIO_INTERFACE_CHANNEL) !== undefined;

  return {
    forget,
    names: () => [...bindings.keys()],
    followDevices: (microphones: readonly DeviceEntry[]) => {
      for (const [name, binding] of bindings) {
        const device = findDevice(microphones, binding);
        if (!channels.get(name)) forget(name);
        else if (device && isLost(name, binding) && !binding.isComingBack) void welcome(name, binding, device.deviceId);
      }
    },
    actions: {
      addManualAudioInput,
      addLoopbackSource,
      toggleAudioInterface: async (): Promise<void> => {
        const { selectedAudioInterfaceId } = store.getState();
        if (!isInterfaceOn()) {
          if (selectedAudioInterfaceId) return acquireAudioInterface(selectedAudioInterfaceId);
          return patch(store, { deviceSetupOpen: true });
        }
        forget(AUDIO_INTERFACE_CHANNEL);
        inputs.set(AUDIO_INTERFACE_CHANNEL, null);
        channels.remove(AUDIO_INTERFACE_CHANNEL);
        addLog('[audio-interface] turned off.');
      },
      setSelectedAudioInterfaceId: (selectedAudioInterfaceId: string): void => {
        savePreferredAudioInterfaceId(selectedAudioInterfaceId);
        patch(store, { selectedAudioInterfaceId, audioInterfaceUnavailable: false });
        if (selectedAudioInterfaceId && isInterfaceOn()) void acquireAudioInterface(selectedAudioInterfaceId);
      },
    },
  };
};
