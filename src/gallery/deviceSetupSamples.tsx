/*
 * Opens the device setup on a sample runtime whose device lists are made up and whose capture and
 * sound services are replaced. The state names the selected devices, and the replaced sound
 * service supplies the level, so no microphone is needed.
 */
import { useState } from 'react';
import { useCapture } from '../studio/capture';
import { DeviceSetupHost } from '../studio/deviceSetup';
import { StudioRuntimeProvider } from '../studio/runtime';
import { useSound } from '../studio/sound';
import { createSampleRuntime } from './sampleStudio';

/**
 * Uses the label as the device id too, which is why the selected ids below can be written as
 * `Stage wide` and `USB headset`.
 */
const labelled = (...labels: string[]) => labels.map((label) => ({ label, deviceId: label }));

/**
 * The readings are constant, so the meter shows the same level each time.
 */
const openInputPreview = async () => ({
  level: () => 0.6,
  amplitude: () => 0.1,
  isDisconnected: () => false,
  stop: () => {},
});

const createDevices = () =>
  createSampleRuntime(
    {
      deviceSetupOpen: true,
      cameras: labelled('Desk camera (046d:085e)', 'Stage wide', 'Phone of Ines (virtual)'),
      microphones: labelled('USB headset'),
      speakers: labelled('Headphones'),
      selectedCameraId: 'Stage wide',
      selectedMicrophoneId: 'USB headset',
    },
    (standIn) => {
      standIn(useCapture, { actions: { refreshDevices: async () => {} } });
      standIn(useSound, { openInputPreview });
    },
  );

/** Shows a camera that cannot be opened. */
export const DeviceSetup = () => {
  // The function itself is passed, so React calls it once on mount and not on each render.
  const [runtime] = useState(createDevices);
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <DeviceSetupHost />
    </StudioRuntimeProvider>
  );
};
