import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Select, Setting } from '../../ui';
import { STREAM_RESOLUTIONS } from '../broadcast';
import { useStudio } from '../runtime';
import { useCanvas } from '../scenes';
import { useCorrectedQuality } from './useCorrectedQuality';

const RESOLUTIONS = STREAM_RESOLUTIONS.map((value) => ({ value: value as string, label: value.replace('x', ' × ') }));

export const VideoSettings = () => {
  const resolution = useStudio((state) => state.quality.resolution);
  const { updateQuality } = useCanvas().actions;
  const encoder = readStudioCapabilities().nativeFfmpeg ? 'Software · x264' : 'H.264 · WebCodecs';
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
      <Setting
        name="Encoder"
        note="Applies only when FFmpeg does the encoding. Webinars and most broadcasts choose automatically."
      >
        <Select
          label="Encoder"
          hideLabel
          options={[{ value: 'libx264', label: encoder }]}
          value="libx264"
          onChange={(next) => updateQuality({ encoder: next })}
        />
      </Setting>
    </>
  );
};
