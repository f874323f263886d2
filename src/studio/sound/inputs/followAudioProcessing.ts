/*
 * Keeps the sound in step with the audio processing settings. The saved ones set the Master
 * limiter once at the start; after that, an event on the page brings changes. A change reaches the
 * limiter and the Mic's mono flag directly, but the devices only by opening them again. The
 * settings in force stay in a store, which the mono flag and the comparison with the next change
 * both read.
 */
import { createStore, type Readable, watchFields } from '../../../store';
import { MICROPHONE_CHANNEL } from '../channels';
import type { MasterMix } from '../graph/masterMix';
import {
  AUDIO_PROCESSING_CHANGED,
  type AudioProcessingSettings,
  microphoneIsMono,
  readAudioProcessingSettings,
  saveAudioProcessingSettings,
} from './audioProcessing';
import type { DeviceChannels } from './deviceChannels';
import type { InputTools } from './inputTools';
import type { Microphone } from './microphone';

type Given = InputTools & {
  page: Window;
  mix: Pick<MasterMix, 'setMasterLimiter'>;
  microphone: Pick<Microphone, 'isOpen' | 'startMicrophone'>;
  deviceChannels: Pick<DeviceChannels, 'followProcessing'>;
};

export const followAudioProcessing = (given: Given) => {
  const { store, page, storage, channels, mix, microphone, deviceChannels, addLog, ended } = given;
  const applied = createStore(readAudioProcessingSettings(storage));
  mix.setMasterLimiter(applied.getState().masterLimiter);

  /** Loading a preset or changing to the other production may bring a Mic that was set up differently. */
  const keepMono = () => {
    const mono = microphoneIsMono(applied.getState());
    // This also runs when the channels change, and the update changes them. Writing only a
    // different value keeps it from setting itself off again.
    if (channels.get(MICROPHONE_CHANNEL)?.mono !== mono) channels.update(MICROPHONE_CHANNEL, { mono });
  };

  const apply = (event: Event) => {
    const before = applied.getState();
    // If the event carries no settings, the stored ones count.
    const now = (event as CustomEvent<AudioProcessingSettings | null>).detail ?? readAudioProcessingSettings(storage);
    const { musicMode, microphoneChannels, masterLimiter } = now;
    // This must come before `keepMono`, which reads the new settings from here.
    applied.update(() => now);
    mix.setMasterLimiter(masterLimiter);
    keepMono();
    // The browser's processing is set when a device is opened.
    const mustReopen = musicMode !== before.musicMode || microphoneChannels !== before.microphoneChannels;
    // A closed microphone stays closed, and reads the settings when it is next opened.
    if (mustReopen && microphone.isOpen()) void microphone.startMicrophone();
    if (mustReopen) deviceChannels.followProcessing();
    addLog(
      `[audio] ${musicMode ? 'Professional Music Mode' : 'speech processing'} on the microphone (${microphoneIsMono(now) ? 'mono, centred' : 'stereo'}); Master limiter ${masterLimiter ? 'on' : 'off'}.`,
    );
  };
  page.addEventListener(AUDIO_PROCESSING_CHANGED, apply, { signal: ended });

  return {
    applied: applied as Readable<AudioProcessingSettings>,
    dispose: watchFields(store, ['channels'], keepMono),
    actions: {
      saveAudioProcessingSettings: (settings: AudioProcessingSettings) => saveAudioProcessingSettings(page, settings),
    },
  };
};
