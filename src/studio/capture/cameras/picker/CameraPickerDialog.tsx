import { useEffect, useRef, useState } from 'react';
import { createStore, patch, useStore } from '../../../../store';
import { useStudio } from '../../../runtime';
import { useCapture } from '../../createCapture';
import { CameraPicker } from './CameraPicker';
import { cameraRows, selectedRow } from './cameraRows';
import { useCameraPreview } from './useCameraPreview';

/** What the picker remembers from one opening to the next. */
const choices = createStore<{ picked: string | null; isPhysicalOnly: boolean }>({
  picked: null,
  isPhysicalOnly: false,
});

/** Draw it while it is open. With a relink pending, the chosen camera goes into that slot. */
export const CameraPickerDialog = ({ onClose }: { onClose: () => void }) => {
  const { addCamera, cancelRelink, refreshDevices } = useCapture().actions;
  const cameras = useStudio((state) => state.cameras);
  const sources = useStudio((state) => state.cameraSources);
  const preferred = useStudio((state) => state.selectedCameraId);
  const { picked, isPhysicalOnly } = useStore(choices, (all) => all);
  const [isAdding, setAdding] = useState(false);
  const isOpen = useRef(true);

  const rows = cameraRows(cameras, sources, isPhysicalOnly);
  const selected = selectedRow(rows, picked, preferred);
  const { preview, retry, close: closePreview } = useCameraPreview(isAdding ? undefined : selected?.deviceId);

  useEffect(() => {
    isOpen.current = true;
    void refreshDevices();
    return () => {
      isOpen.current = false;
    };
  }, [refreshDevices]);

  const add = async () => {
    if (!selected) return;
    setAdding(true);
    await closePreview();
    // Closed while the camera was still answering: the operator has changed their mind.
    if (!isOpen.current) return;
    await addCamera(selected.deviceId);
    patch(choices, { picked: null });
    // Another dialog may be open by now.
    if (isOpen.current) onClose();
  };

  return (
    <CameraPicker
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
