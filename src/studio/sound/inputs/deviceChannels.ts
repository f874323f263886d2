import { chosenDevice, findMicrophone } from '../../capture';
import type { ChosenDevice } from '../../runtime';
import {
  AUDIO_INTERFACE_CHANNEL,
  createMixerChannelRecord,
  freeInputName,
  isAudioInputAlreadyAdded,
} from '../channels';
import { deviceInput } from '../graph/soundInputs';
import { addedInputConstraints, isFirstUseOfInput, readAudioProcessingSettings } from './audioProcessing';
import { bringBackDevice, type Recovery } from './bringBackDevice';
import type { InputTools } from './inputTools';
import {
  describeAudioInputError,
  deviceIdOf,
  formatOf,
  INPUT_STOPPED,
  NO_TRACK,
  openAsSetUp,
  readFailure,
} from './openDevice';
import type { RouteGuard } from './routeGuard';

const MANUAL_GAIN = 70;
const INTERFACE_GAIN = 80;
const FIRST_INTERFACE_GAIN = 67;
const LOOPBACK_TITLE = 'Audio Interface / Loopback';
const IS_MICROPHONE =
  'That device is already your Microphone. Pick a different Audio Interface / Loopback input so the microphone and interface stay independent.';

type Capture = (deviceId: string) => Promise<MediaStreamTrack>;
type Binding = {
  device: ChosenDevice;
  capture: Capture;
  /** Set while a device that has stopped is being opened again. */
  attempt?: { deviceId: string };
};

type Opening = {
  deviceId: string;
  capture: Capture;
  /**
   * Called before the device is opened and again afterwards, since the operator may have changed something meanwhile.
   */
  isRefused: () => boolean;
  failed: (error: unknown) => void;
  /** Creates the device's channel if necessary, and returns its name. */
  place: () => string;
};

type Given = InputTools & { guard: RouteGuard; recovery: Recovery; refreshDevices: () => Promise<void> };

/**
 * The inputs that the operator adds in addition to the microphone. One that is unplugged keeps its channel and comes
 * back by itself.
 */
export const createDeviceChannels = ({ guard, recovery, refreshDevices, ...tools }: Given) => {
  const { store, channels, inputs, storage, notices, addLog } = tools;
  const bindings = new Map<string, Binding>();

  const captureForSpeech: Capture = (deviceId) =>
    openAsSetUp(tools.mediaDevices, () => addedInputConstraints(deviceId, readAudioProcessingSettings(storage)));

  // A page that takes over a broadcast already has the channels of the page before it. Only their devices are missing.
  const { channels: present, setAside } = store.getState();
  for (const [name, { type, sourceId = '', deviceLabel = '', devicePort }] of Object.entries({
    ...setAside?.channels,
    ...present,
  })) {
    const capture = { 'manual-external': captureForSpeech, 'audio-interface': guard.captureLoopbackInput }[type ?? ''];
    const deviceId = sourceId === name ? '' : sourceId;
    if (!capture || !deviceId) continue;
    bindings.set(name, { device: { deviceId, label: deviceLabel, port: devicePort }, capture });
  }

  /** Counts the changes of the browser's processing. Only the last one counts. */
  let processingChanges = 0;

  /** The id under which its device is attached now. */
  const currentIdOf = ({ device }: Binding) => findMicrophone(store.getState(), device)?.deviceId;

  /** A device has the same channel name in both productions. */
  const nameFor = (label: string, deviceId: string) =>
    [...bindings].find(([, binding]) => currentIdOf(binding) === deviceId)?.[0] ??
    freeInputName(label, store.getState().channels, [...bindings.keys()]);

  const isLost = (name: string, binding: Binding) => bindings.get(name) === binding && !inputs.get(name);

  const isInTheMix = (deviceId: string) =>
    guard.isMicrophone(deviceId) ||
    Object.values(store.getState().channels).some(({ sourceId, connected }) => connected && sourceId === deviceId);

  const bind = (name: string, track: MediaStreamTrack, requested: string, capture: Capture) => {
    const deviceId = deviceIdOf(track) || requested;
    const device = chosenDevice(store.getState().microphones, deviceId, bindings.get(name)?.device);
    const binding: Binding = { device, capture };
    bindings.set(name, binding);
    const mono = formatOf(track).sides === 'mono';
    const connected = { connected: true, error: undefined, mono };
    channels.update(name, {
      sourceId: deviceId || name,
      deviceLabel: device.label,
      devicePort: device.port,
      ...connected,
    });
    inputs.set(name, deviceInput(track));
    track.addEventListener('ended', () => inputs.get(name)?.track === track && lose(name, binding));
  };

  /** Resolves to `undefined` if the device was refused or did not open. */
  const open = async ({ deviceId, capture, isRefused, failed, place }: Opening) => {
    if (isRefused()) return undefined;
    const track = await capture(deviceId).catch(failed);
    if (!track) return undefined;
    if (tools.ended.aborted || isRefused()) {
      track.stop();
      return undefined;
    }
    const name = place();
    bind(name, track, deviceId, capture);
    return { name, track, ...formatOf(track) };
  };

  /** Resolves to false if the device did not open and is worth another try. */
  const reopen = async (name: string, binding: Binding, deviceId: string): Promise<boolean> => {
    let hasFailed = false;
    const opened = await open({
      deviceId,
      capture: binding.capture,
      // Another device may have got the id meanwhile.
      isRefused: () => !isLost(name, binding) || currentIdOf(binding) !== deviceId || isInTheMix(deviceId),
      place: () => name,
      failed: (failure) => {
        hasFailed = true;
        const error = describeAudioInputError(failure);
        if (!isLost(name, binding) || channels.get(name)?.error === error) return;
        addLog(`[loopback] "${name}" reconnect failed: ${error}`);
        channels.update(name, { error });
      },
    });
    if (opened) addLog(`[loopback] "${name}" reconnected.`);
    return !hasFailed;
  };

  /** Tries until the device is heard again or is unplugged. After that, the list of devices shows its return. */
  const bringBack = async (name: string, binding: Binding, deviceId: string, isListedAgain: boolean) => {
    const attempt = { deviceId };
    const end = () => {
      if (binding.attempt === attempt) binding.attempt = undefined;
    };
    binding.attempt = attempt;
    if (!isListedAgain || !(await reopen(name, binding, deviceId)))
      await bringBackDevice(recovery, {
        deviceId,
        reopen: () => reopen(name, binding, deviceId),
        stillWanted: () => isLost(name, binding) && binding.attempt === attempt && !tools.ended.aborted,
        gone: () => {
          end();
          // It may have come back while the browser was checking whether it is there.
          void refreshDevices();
        },
      });
    end();
  };

  const lose = (name: string, binding: Binding) => {
    channels.update(name, { connected: false, error: INPUT_STOPPED });
    inputs.set(name, null);
    addLog(`[loopback] "${name}" device disconnected - channel kept; will reconnect when the device returns.`);
    void bringBack(name, binding, binding.device.deviceId, false);
  };

  const addManualAudioInput = async (deviceId: string, label = ''): Promise<void> => {
    const quoted = `"${label || deviceId}"`;
    const added = await open({
      deviceId,
      capture: captureForSpeech,
      isRefused: () => {
        const state = store.getState();
        const isAdded = isAudioInputAlreadyAdded(state.channels, deviceId, state.selectedMicrophoneId);
        // The microphone that is open is not always the selected one.
        if (!isAdded && !guard.isMicrophone(deviceId)) return false;
        addLog(`[audio] ${quoted} is already in the mix.`);
        notices.showNoticeModal({
          title: 'Already added',
          text: `“${label || 'That input'}” is already a mixer channel. The same audio source can only be added once.`,
        });
        return true;
      },
      failed: (error) => {
        const text = describeAudioInputError(error);
        const title = 'Could not add audio input';
        if (text === NO_TRACK) addLog('[audio] the selected input produced no audio track.');
        else addLog(`[audio] failed to add input ${quoted}: ${text} (${readFailure(error).name || 'error'})`);
        notices.showNoticeModal({ title, text: text === NO_TRACK ? `${text} Pick a different device.` : text });
      },
      place: () => {
        const name = nameFor(label || 'Audio Input', deviceId);
        const channel = createMixerChannelRecord({ type: 'manual-external', gain: MANUAL_GAIN, ownership: 'mixer' });
        channels.put(name, channel);
        return name;
      },
    });
    if (!added) return;
    const { name, track, sides, rate } = added;
    addLog(
      `[audio:add] input ${quoted} → trackId=${track.id} label="${track.label}" requestedDeviceId=${deviceId || '(default)'} actualDeviceId=${deviceIdOf(track) || '?'} readyState=${track.readyState}`,
    );
    addLog(`[audio] audio input "${name}" added to the mix (${sides}, ${rate} Hz).`);
  };

  const addLoopbackSource = async (deviceId: string, label = ''): Promise<void> => {
    const refuse = (text: string) => {
      addLog(`[loopback] ${text}`);
      notices.showNoticeModal({ title: LOOPBACK_TITLE, text });
    };
    const added = await open({
      deviceId,
      capture: guard.captureLoopbackInput,
      isRefused: () => {
        if (guard.isMicrophone(deviceId)) refuse(IS_MICROPHONE);
        else if (isInTheMix(deviceId)) addLog('[loopback] that audio interface input is already in the mix.');
        return isInTheMix(deviceId);
      },
      failed: (error) => refuse(describeAudioInputError(error)),
      place: () => {
        const name = nameFor(label.trim() || AUDIO_INTERFACE_CHANNEL, deviceId);
        const isNew = isFirstUseOfInput(storage, `audio-interface:${deviceId || 'default'}`);
        const gain = isNew ? FIRST_INTERFACE_GAIN : INTERFACE_GAIN;
        channels.put(name, createMixerChannelRecord({ type: 'audio-interface', gain }));
        return name;
      },
    });
    if (!added) return;
    addLog(
      `[loopback] "${added.name}" added - ${added.sides}, ${added.rate} Hz. Local monitoring is off (you already hear it through the interface).`,
    );
  };

  return {
    forget: (name: string) => bindings.delete(name),
    names: () => [...bindings.keys()],
    /**
     * The browser's processing is set when a device is opened, so all are opened again. Each is silent for a tenth of a
     * second.
     */
    followProcessing: () => {
      processingChanges += 1;
      const change = processingChanges;
      for (const [name, binding] of bindings) {
        const { deviceId } = binding.device;
        const track = inputs.get(name)?.track;
        if (!track || binding.capture !== captureForSpeech) continue;
        captureForSpeech(deviceId).then(
          (opened) => {
            if (change === processingChanges && inputs.get(name)?.track === track && !tools.ended.aborted)
              bind(name, opened, deviceId, captureForSpeech);
            else opened.stop();
          },
          (error) => addLog(`[audio] "${name}" stays as it is: ${describeAudioInputError(error)}`),
        );
      }
    },
    /** Updates the channels of the open production. */
    tellStates: () => {
      for (const name of bindings.keys()) {
        const connected = inputs.get(name) !== undefined;
        channels.update(name, { connected, error: connected ? undefined : INPUT_STOPPED });
      }
    },
    followDevices: () => {
      for (const [name, binding] of bindings) {
        if (!channels.get(name) && !channels.isSetAside(name)) bindings.delete(name);
        if (!isLost(name, binding)) continue;
        const deviceId = currentIdOf(binding);
        if (deviceId === binding.attempt?.deviceId) continue;
        if (deviceId) {
          void bringBack(name, binding, deviceId, true);
          continue;
        }
        binding.attempt = undefined;
        channels.update(name, { error: INPUT_STOPPED });
      }
    },
    actions: {
      addManualAudioInput,
      addLoopbackSource,
    },
  };
};
export type DeviceChannels = ReturnType<typeof createDeviceChannels>;
