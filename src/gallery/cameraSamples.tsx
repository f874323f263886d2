/*
 * Drives the real camera picker with three made-up cameras and a fixed preview outcome. The pick
 * and the filter are real state, so rows can be chosen and filtered, while adding, retrying and
 * closing do nothing. The two exports differ only in the outcome: an empty one, or a failure with
 * advice.
 */
import { useState } from 'react';
import { CAMERA_REFUSED_ADVICE } from '../studio/capture/cameras/cameraTexts';
import { CameraPicker } from '../studio/capture/cameras/picker/CameraPicker';
import type { PreviewOutcome } from '../studio/capture/cameras/picker/cameraPreview';
import { cameraRows, selectedRow } from '../studio/capture/cameras/picker/cameraRows';

const CAMERAS = [
  { deviceId: 'table', label: 'Table, left' },
  { deviceId: 'stage', label: 'Stage wide' },
  { deviceId: 'phone', label: 'Phone of Ines (virtual)' },
];
const nothing = () => {};

const SamplePicker = ({ preview }: { preview: PreviewOutcome }) => {
  // Stays null until a row is picked, so the first render shows what `selectedRow` gives without a
  // choice.
  const [picked, setPicked] = useState<string | null>(null);
  const [isPhysicalOnly, setPhysicalOnly] = useState(false);
  // Worked out on every render, so a change of the filter also gives `selectedRow` the new rows.
  // The existing source uses `table`, the id of the first camera.
  const rows = cameraRows(CAMERAS, [{ id: 'camera', deviceId: 'table' }], isPhysicalOnly);
  return (
    <CameraPicker
      title="Add camera"
      rows={rows}
      selected={selectedRow(rows, picked, '')}
      preview={preview}
      isPhysicalOnly={isPhysicalOnly}
      isAdding={false}
      onPick={setPicked}
      onFilter={setPhysicalOnly}
      onRetry={nothing}
      onAdd={nothing}
      onClose={nothing}
    />
  );
};

export const AddCamera = () => <SamplePicker preview={{}} />;

export const CameraRefused = () => (
  <SamplePicker preview={{ failure: { title: 'Camera preview is unavailable.', advice: CAMERA_REFUSED_ADVICE } }} />
);
