/*
 * Edits the picture and delivery options of a broadcast. Each control reads the shared quality
 * object and writes back a single field through updateQuality, so nothing is held here. The output
 * mode is offered only where the native engine is available.
 */
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Segments, Select, Setting, Switch } from '../../ui';
import { clampVideoBitrate, videoBitrates } from '../broadcast';
import { isOutputRunning, useStudio } from '../runtime';
import { useCanvas } from '../scenes';

/**
 * Each value serves as its own label, so the words shown are also the ones stored.
 */
const OUTPUT_MODES = ['Balanced', 'Quality', 'Performance'].map((value) => ({ value, label: value }));

export const StreamSettings = () => {
  const quality = useStudio((state) => state.quality);
  // Locks only the orientation, along with a note that says why; the other controls stay usable
  // while an output runs.
  const isLocked = useStudio(isOutputRunning);
  // Takes just the changed field. A picked bitrate is clamped once more for the current resolution
  // before it is stored. By contrast, the clamped value worked out below for display is passed
  // only to the option list and the select, so opening this section does not overwrite the stored
  // bitrate.
  const { updateQuality } = useCanvas().actions;
  // The stored bitrate stays as it is: another resolution may allow it again.
  const videoBitrate = clampVideoBitrate(quality.videoBitrate, quality.resolution);

  return (
    <>
      {readStudioCapabilities().nativeFfmpeg && (
        <Setting name="Output mode" note="Not used by GO VERO.">
          <Select
            label="Output mode"
            hideLabel
            options={OUTPUT_MODES}
            value={quality.outputMode}
            onChange={(outputMode) => updateQuality({ outputMode })}
          />
        </Setting>
      )}
      <Setting name="Video bitrate" note="Changes apply from the next broadcast. Recordings and clips use it, too.">
        <Select
          label="Video bitrate"
          hideLabel
          options={videoBitrates(videoBitrate, quality.resolution).map((kbps) => ({
            value: String(kbps),
            label: `${kbps.toLocaleString()} kbps`,
          }))}
          value={String(videoBitrate)}
          onChange={(kbps) => updateQuality({ videoBitrate: clampVideoBitrate(kbps, quality.resolution) })}
        />
      </Setting>
      <Setting
        name="Stream orientation"
        note={
          isLocked
            ? 'Orientation is locked until the current broadcast or recording ends.'
            : 'Choose the composition aspect ratio for the next broadcast.'
        }
      >
        <Segments
          label="Stream orientation"
          options={[
            { value: 'landscape', label: 'Landscape 16:9', isDisabled: isLocked },
            { value: 'portrait', label: 'Portrait 9:16', isDisabled: isLocked },
          ]}
          value={quality.orientation}
          onChange={(orientation) => updateQuality({ orientation })}
          isChosenByPress
        />
      </Setting>
      <Setting name="Low-latency mode" note="Not used by GO VERO.">
        <Switch
          label="Low-latency mode"
          isOn={quality.lowLatency}
          onChange={(lowLatency) => updateQuality({ lowLatency })}
        />
      </Setting>
    </>
  );
};
