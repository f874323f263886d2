/*
 * Keeps the operator's choices about microphone processing in storage and turns them into
 * constraints for opening an input. Music Mode decides most of it: it switches off the browser's
 * voice processing and is the condition for stereo.
 */
import { readJson, writeJson } from '../../runtime';

export type AudioProcessingSettings = {
  /** The unprocessed microphone: no echo cancellation, no noise suppression. */
  musicMode: boolean;
  microphoneChannels: 'mono' | 'stereo';
  masterLimiter: boolean;
};

const SETTINGS_KEY = 'varnelo.studio.audio-processing.v1';
const SEEN_INPUTS_KEY = 'varnelo:safeGainInitialized';
export const AUDIO_PROCESSING_CHANGED = 'varnelo:audio-processing-changed';

export const readAudioProcessingSettings = (storage: Storage): AudioProcessingSettings => {
  // Object() turns null into an empty object, so a first visit falls through to the defaults
  // below.
  const stored: Partial<AudioProcessingSettings> = Object(readJson(storage, SETTINGS_KEY));
  // Each field is checked by itself, so an unknown value gives its default. The limiter is on
  // unless false was stored; Music Mode is off unless true was stored.
  return {
    musicMode: stored.musicMode === true,
    microphoneChannels: stored.microphoneChannels === 'stereo' ? 'stereo' : 'mono',
    masterLimiter: stored.masterLimiter !== false,
  };
};

/**
 * Writes before it tells, so a listener that reads the storage finds the new settings. The event
 * reaches this window only, not other tabs.
 */
export const saveAudioProcessingSettings = (page: Window, settings: AudioProcessingSettings): void => {
  writeJson(page.localStorage, SETTINGS_KEY, settings);
  page.dispatchEvent(new CustomEvent(AUDIO_PROCESSING_CHANGED, { detail: settings }));
};

/**
 * Stereo without Music Mode still counts as mono.
 */
export const microphoneIsMono = ({ musicMode, microphoneChannels }: AudioProcessingSettings): boolean =>
  !(musicMode && microphoneChannels === 'stereo');

/**
 * With "exact", the browser fails rather than open another device.
 */
const exactly = (deviceId: string) => (deviceId ? { deviceId: { exact: deviceId } } : {});

export const microphoneConstraints = (deviceId: string, settings: AudioProcessingSettings): MediaTrackConstraints => ({
  ...exactly(deviceId),
  echoCancellation: !settings.musicMode,
  noiseSuppression: !settings.musicMode,
  autoGainControl: false,
  channelCount: { ideal: microphoneIsMono(settings) ? 1 : 2 },
});

/** An input beside the microphone may be an instrument, so Music Mode keeps both of its sides. */
export const addedInputConstraints = (deviceId: string, settings: AudioProcessingSettings): MediaTrackConstraints =>
  settings.musicMode ? audioInterfaceConstraints(deviceId) : microphoneConstraints(deviceId, settings);

export const audioInterfaceConstraints = (deviceId: string): MediaTrackConstraints => ({
  ...exactly(deviceId),
  channelCount: { ideal: 2 },
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
});

/** Whether an input is new on this computer, and should therefore start at a low gain. */
export const isFirstUseOfInput = (storage: Storage, key: string): boolean => {
  const stored = readJson(storage, SEEN_INPUTS_KEY);
  const seen = Array.isArray(stored) ? stored : [];
  if (seen.includes(key)) return false;
  writeJson(storage, SEEN_INPUTS_KEY, [...seen, key]);
  return true;
};
