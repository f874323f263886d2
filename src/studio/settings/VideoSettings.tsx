import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Select, Setting } from '../../ui';
import { STREAM_RESOLUTIONS } from '../broadcast';
import { useStudio } from '../runtime';
import { useCanvas } from '../scenes';
import { encoderName, useAvailableEncoders } from './useAvailableEncoders';
import { useCorrectedQuality } from './useCorrectedQuality';

const RESOLUTIONS = STREAM_RESOLUTIONS.map((value) => ({ value: value as string, label: value.replace('x', ' × ') }));

const EncoderSetting = () => {
  const encoder = useStudio((state) => state.quality.encoder);
  const { updateQuality } = useCanvas().actions;
  const available = useAvailableEncoders();
  // Keep an encoder that is missing now: its card or driver may be back at the next start.
  const offered = [...new Set([...available, encoder])];
  return (
    <Setting name="Encoder" note="Not used by GO VERO, which picks its own encoder.">
      <Select
        label="Encoder"
        hideLabel
        options={offered.map((value) => ({
          value,
          label: encoderName(value),
          isDisabled: !available.includes(value),
        }))}
        value={encoder}
        onChange={(next) => updateQuality({ encoder: next })}
      />
    </Setting>
  );
};

export const VideoSettings = () => {
  const resolution = useStudio((state) => state.quality.resolution);
  const { updateQuality } = useCanvas().actions;
  useCorrectedQuality({ fps: 30 });

  return (
    <>
      <Setting name="Output resolution" note="Changes count from the next broadcast. Recordings and clips use it, too.">
        <Select
          label="Output resolution"
          hideLabel
          options={RESOLUTIONS}
          value={resolution}
          onChange={(next) => updateQuality({ resolution: next })}
        />
      </Setting>
      {readStudioCapabilities().nativeFfmpeg && <EncoderSetting />}
    </>
  );
};
