/*
 * Renders the video quality controls: output resolution, frame rate and, where `nativeFfmpeg` is
 * reported, the encoder. Each control reads its value from `state.quality` in the studio store and
 * sends a partial change through `updateQuality`, so no component here keeps a copy of its own.
 */
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Segments, Select, Setting } from '../../ui';
import { STREAM_RESOLUTIONS } from '../broadcast';
import { useStudio } from '../runtime';
import { useCanvas } from '../scenes';
import { encoderName, useAvailableEncoders } from './useAvailableEncoders';

/**
 * The value keeps the form found in the list and only the label is spaced, so 1280x720 is stored
 * while 1280 × 720 is shown.
 */
const RESOLUTIONS = STREAM_RESOLUTIONS.map((value) => ({ value: value as string, label: value.replace('x', ' × ') }));

/**
 * The options carry strings while the store holds a number: 60 is offered as '60', and
 * `Number(next)` turns it back before it is saved.
 */
const FRAME_RATES = [30, 60].map((fps) => ({ value: String(fps), label: String(fps) }));

/**
 * A component of its own, so that its hooks, `useAvailableEncoders` among them, run only where the
 * encoder setting is mounted.
 */
const EncoderSetting = () => {
  const encoder = useStudio((state) => state.quality.encoder);
  const { updateQuality } = useCanvas().actions;
  const available = useAvailableEncoders();
  // Keep an encoder that is missing now: its card or driver may be back at the next start.
  const offered = [...new Set([...available, encoder])];
  return (
    <Setting name="Encoder" note="Not used by GO VERO.">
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
  const fps = useStudio((state) => state.quality.fps);
  const { updateQuality } = useCanvas().actions;

  return (
    <>
      <Setting name="Output resolution" note="Changes apply from the next broadcast. Recordings and clips use it, too.">
        <Select
          label="Output resolution"
          hideLabel
          options={RESOLUTIONS}
          value={resolution}
          onChange={(next) => updateQuality({ resolution: next })}
        />
      </Setting>
      <Setting
        name="Frame rate"
        note="60 needs much more computing power. If a game runs on this computer, choose 1280 × 720 with it."
      >
        <Segments
          label="Frame rate"
          options={FRAME_RATES}
          value={String(fps)}
          onChange={(next) => updateQuality({ fps: Number(next) })}
        />
      </Setting>
      {readStudioCapabilities().nativeFfmpeg && <EncoderSetting />}
    </>
  );
};
