import { MICROPHONE_CHANNEL } from '../channels';
import type { MasterMix } from '../graph/masterMix';
import {
  AUDIO_PROCESSING_CHANGED,
  type AudioProcessingSettings,
  microphoneIsMono,
  readAudioProcessingSettings,
  saveAudioProcessingSettings,
} from './audioProcessing';
import type { Desk } from './desk';
import type { Microphone } from './microphone';

type Given = Desk & {
  page: Window;
  mix: Pick<MasterMix, 'setMasterLimiter'>;
  microphone: Pick<Microphone, 'isOpen' | 'startMicrophone'>;
};

export const followAudioProcessing = ({ page, storage, channels, mix, microphone, addLog, ended }: Given) => {
  let applied = readAudioProcessingSettings(storage);
  mix.setMasterLimiter(applied.masterLimiter);

  const apply = (event: Event) => {
    const before = applied;
    applied = (event as CustomEvent<AudioProcessingSettings | null>).detail ?? readAudioProcessingSettings(storage);
    const { musicMode, microphoneChannels, masterLimiter } = applied;
    const mono = microphoneIsMono(applied);
    mix.setMasterLimiter(masterLimiter);
    channels.update(MICROPHONE_CHANNEL, { mono });
    // The browser's processing is chosen when a device is opened.
    const mustReopen = musicMode !== before.musicMode || microphoneChannels !== before.microphoneChannels;
    if (mustReopen && microphone.isOpen()) void microphone.startMicrophone();
    addLog(
      `[audio] ${musicMode ? 'Professional Music Mode' : 'speech processing'} on the microphone (${mono ? 'mono, centred' : 'stereo'}); Master limiter ${masterLimiter ? 'on' : 'off'}.`,
    );
  };
  page.addEventListener(AUDIO_PROCESSING_CHANGED, apply, { signal: ended });

  return {
    actions: {
      saveAudioProcessingSettings: (settings: AudioProcessingSettings) => saveAudioProcessingSettings(page, settings),
    },
  };
};
