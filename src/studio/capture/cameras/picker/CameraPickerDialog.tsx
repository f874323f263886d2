import { useEffect, useState } from 'react';
import { createStore, patch, useStore } from '../../../../store';
import { useIsShown } from '../../../../ui';
import { useStudio } from '../../../runtime';
import { useCapture } from '../../createCapture';
import { isNamed } from '../../devices/knownDevices';
import { CameraPicker } from './CameraPicker';
import { cameraRows, selectedRow } from './cameraRows';
import { useCameraPreview } from './useCameraPreview';

/** Kept between two openings of the picker. */
const choices = createStore<{ picked: string | null; isPhysicalOnly: boolean }>({
  picked: null,
  isPhysicalOnly: false,
});

/** If a layer waits for a camera, the chosen one goes there. */
export const CameraPickerDialog = ({ onClose }: { onClose: () => void }) => {
  const { addCamera, cancelRelink, refreshDevices, waitingSlot } = useCapture().actions;
  const cameras = useStudio((state) => state.cameras);
  const sources = useStudio((state) => state.cameraSources);
  const preferred = useStudio((state) => state.selectedCameraId);
  const { picked, isPhysicalOnly } = useStore(choices, (all) => all);
  const [isAdding, setAdding] = useState(false);
  const isShown = useIsShown();
  const [waitingId] = useState(() => waitingSlot('camera'));
  const waiting = sources.find(({ id }) => id === waitingId);

  const rows = cameraRows(cameras, sources, isPhysicalOnly);
  const alike = cameras.find(
    ({ deviceId, label }) =>
      isNamed(label, waiting?.deviceLabel) && !sources.some((other) => other.enabled && other.deviceId === deviceId),
  );
  const selected = selectedRow(rows, picked, alike?.deviceId ?? preferred);
  const { preview, retry, close: closePreview } = useCameraPreview(isAdding ? undefined : selected?.deviceId);

  useEffect(() => void refreshDevices(), [refreshDevices]);

  const add = async () => {
    if (!selected) return;
    setAdding(true);
    await closePreview();
    // The operator has closed the dialog while the preview was closing.
    if (!isShown()) return;
    await addCamera(selected.deviceId);
    patch(choices, { picked: null });
    // The operator may have opened another dialog meanwhile.
    if (isShown()) onClose();
  };

  return (
    <CameraPicker
      title={waiting ? `Reconnect ${waiting.name}` : 'Add camera'}
      rows={rows}
      selected={selected}
      preview={preview}
      isPhysicalOnly={isPhysicalOnly}
      isAdding={isAdding}
      onPick={(deviceId) => patch(choices, { picked: deviceId })}
      onFilter={(isOn) => patch(choices, { isPhysicalOnly: isOn })}
      onRetry={() => {
        void refreshDevices();
        retry();
      }}
      onAdd={add}
      onClose={() => {
        cancelRelink();
        onClose();
      }}
    />
  );
};
