import { useState } from 'react';
import { createStore } from '../store';
import type { StudioRuntime } from '../studio/createStudioRuntime';
import { DeviceSetupHost } from '../studio/deviceSetup';
import { createDefaultStudioState, StudioRuntimeProvider, type StudioState } from '../studio/runtime';

const labelled = (...labels: string[]) => labels.map((label) => ({ label, deviceId: label }));

const createSampleRuntime = () => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    deviceSetupOpen: true,
    cameras: labelled('Desk camera (046d:085e)', 'Stage wide', 'Phone of Ines (virtual)'),
    microphones: labelled('USB headset'),
    speakers: labelled('Headphones'),
    selectedCameraId: 'Stage wide',
    selectedMicrophoneId: 'USB headset',
  });
  const openInputPreview = async () => ({ amplitude: () => 0.1, isDisconnected: () => false, stop: () => {} });
  return {
    store,
    actions: { refreshDevices: async () => {} },
    sound: { openInputPreview },
  } as unknown as StudioRuntime;
};

/** Its camera is one that this page cannot open. */
export const DeviceSetup = () => {
  const [runtime] = useState(createSampleRuntime);
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <DeviceSetupHost />
    </StudioRuntimeProvider>
  );
};
