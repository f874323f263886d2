/*
 * Edits how the microphone and the mix are processed, the bitrate of the sound, and the device
 * used for monitoring. The processing choices live in local state that starts from localStorage
 * and is saved as a whole after each change, while the bitrate comes from the studio state and
 * goes back through updateQuality. Monitoring has its own component, which takes its list, wording
 * and phase from useMonitoring.
 */
import { useState } from 'react';
import { Select, Setting, Switch } from '../../ui';
import { clampAudioBitrate } from '../broadcast';
import { useStudio } from '../runtime';
import { useCanvas } from '../scenes';
import { type AudioProcessingSettings, readAudioProcessingSettings, useSound } from '../sound';
import { useCorrectedQuality } from './useCorrectedQuality';
import { useMonitoring } from './useMonitoring';

const AUDIO_BITRATES = [64, 96, 128, 160, 192, 256, 320];

const MonitoringSetting = () => {
  const { setSelectedSpeakerId } = useSound().actions;
  const { speakers, selectedId, label, phase, description, valuePrefix } = useMonitoring();
  // An empty id means monitoring is off, which is not the same as missing. A chosen id without a
  // label gets an extra "Disconnected" entry, because the select needs an option that matches its
  // value.
  const isMissing = selectedId !== '' && !label;
  return (
    <Setting
      name="Monitoring device"
      note={
        <span role={phase === 'error' ? 'alert' : 'status'} aria-busy={phase === 'starting'}>
          {description}
        </span>
      }
    >
      <Select
        label="Monitoring device"
        hideLabel
        options={[
          { value: '', label: 'Off' },
          ...speakers.map((speaker) => ({
            value: speaker.deviceId,
            label: speaker.deviceId === selectedId ? `${valuePrefix} ${speaker.label}`.trim() : speaker.label,
          })),
          ...(isMissing ? [{ value: selectedId, label: 'Disconnected' }] : []),
        ]}
        value={selectedId}
        onChange={setSelectedSpeakerId}
      />
    </Setting>
  );
};

export const AudioSettings = () => {
  // The initializer function runs once on mount, so storage is not read on each render. From then
  // on this state is what the form shows.
  const [processing, setProcessing] = useState(() => readAudioProcessingSettings(window.localStorage));
  const { updateQuality } = useCanvas().actions;
  const { saveAudioProcessingSettings } = useSound().actions;
  // Clamping inside the selector means the select shows a permitted number even if the stored one
  // is out of range. The same clamped number goes to useCorrectedQuality below.
  const audioBitrate = useStudio((state) => clampAudioBitrate(state.quality.audioBitrate));
  useCorrectedQuality({ audioBitrate });
  const { musicMode, microphoneChannels, masterLimiter } = processing;
  // Merges the changed fields into the full settings, then shows and saves the same object.
  // Turning music mode off therefore keeps a saved 'stereo': the select shows 'mono' while
  // musicMode is false, and 'stereo' comes back when it is turned on again.
  const change = (fields: Partial<AudioProcessingSettings>) => {
    const next = { ...processing, ...fields };
    setProcessing(next);
    saveAudioProcessingSettings(next);
  };
  // Keeps a bitrate that is not one of the presets selectable. For 160 the presets are used as
  // they are; for a value such as 144 the list becomes 64 to 320 followed by 144, so the select
  // still has an entry for its value.
  const bitrates = AUDIO_BITRATES.includes(audioBitrate) ? AUDIO_BITRATES : [...AUDIO_BITRATES, audioBitrate];

  return (
    <>
      <Setting
        name="Professional Music Mode"
        note="For music: the microphone and the audio inputs that you have added are sent as they are, with no echo cancellation or noise suppression. Wear headphones when guests speak or sing, or when a film plays. DAW and computer sound are never processed. An added interface keeps both sides, so a single microphone on it is heard on one side. Choose that one as the Mic, with “Mono”. Off is best for speech. On air, a change interrupts these inputs for a moment."
      >
        <Switch label="Professional Music Mode" isOn={musicMode} onChange={(isOn) => change({ musicMode: isOn })} />
      </Setting>
      <Setting
        name="Microphone channels"
        note={
          musicMode
            ? 'Mono is centered in the stereo mix. Choose stereo only for a true stereo microphone - the rest of the mix stays stereo either way.'
            : 'Mono, centered in the stereo mix. A stereo microphone needs Professional Music Mode, because echo cancellation works in mono.'
        }
      >
        <Select
          label="Microphone channels"
          hideLabel
          options={[
            { value: 'mono', label: 'Mono (center)' },
            { value: 'stereo', label: 'Stereo microphone', isDisabled: !musicMode },
          ]}
          value={musicMode ? microphoneChannels : 'mono'}
          onChange={(channels) => change({ microphoneChannels: channels })}
        />
      </Setting>
      <Setting
        name="Master limiter"
        note="Catches peaks above -1 dBFS so the broadcast never clips. Turn it off when the music is already mastered and you want it exactly as it is."
      >
        <Switch label="Master limiter" isOn={masterLimiter} onChange={(isOn) => change({ masterLimiter: isOn })} />
      </Setting>
      <Setting name="Audio bitrate" note="Applied to streaming destinations.">
        <Select
          label="Audio bitrate"
          hideLabel
          options={bitrates.map((kbps) => ({ value: String(kbps), label: `${kbps} kbps` }))}
          value={String(audioBitrate)}
          onChange={(kbps) => updateQuality({ audioBitrate: Number(kbps) })}
        />
      </Setting>
      <MonitoringSetting />
    </>
  );
};
