import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Select, Setting } from '../../ui';
import { STREAM_RESOLUTIONS } from '../broadcast';
import { useStudio } from '../runtime';
import { useCanvas } from '../scenes';
import { encoderName, useAvailableEncoders } from './useAvailableEncoders';
import { useCorrectedQuality } from './useCorrectedQuality';

const RESOLUTIONS = STREAM_RESOLUTIONS.map((value) => ({ value: value as string, label: value.replace('x', ' × ') }));

export const VideoSettings = () => {
  const resolution = useStudio((state) => state.quality.resolution);
  const { updateQuality } = useCanvas().actions;
  const encoder = useStudio((state) => state.quality.encoder);
  const { nativeFfmpeg } = readStudioCapabilities();
  const available = useAvailableEncoders(nativeFfmpeg);
  // A choice that is missing today stays: its card or its driver may be back at the next start.
  const offered = nativeFfmpeg ? [...new Set([...available, encoder])] : available;
  useCorrectedQuality({ fps: 30 });

  return (
    <>
      <Setting name="Output resolution" note="Sent to every connected destination.">
        <Select
          label="Output resolution"
          hideLabel
          options={RESOLUTIONS}
          value={resolution}
          onChange={(next) => updateQuality({ resolution: next })}
        />
      </Setting>
      <Setting name="Encoder" note="Applies only when FFmpeg does the encoding. GO VERO chooses by itself.">
        <Select
          label="Encoder"
          hideLabel
          options={offered.map((value) => ({
            value,
            label: encoderName(value, nativeFfmpeg),
            isDisabled: !available.includes(value),
          }))}
          value={nativeFfmpeg ? encoder : 'libx264'}
          onChange={(next) => updateQuality({ encoder: next })}
        />
      </Setting>
    </>
  );
};
