import { useEffect, useState } from 'react';
import { createStore, patch, useStore } from '../../../../store';
import { useIsShown } from '../../../../ui';
import type { Composition } from '../../../composition';
import { useStudio } from '../../../runtime';
import { canvasesOf } from '../../../scenes';
import { useCapture } from '../../createCapture';
import { CameraPicker } from './CameraPicker';
import { cameraRows, likelyCamera, selectedRow } from './cameraRows';
import { useCameraPreview } from './useCameraPreview';

/** Kept between two openings of the picker. */
const choices = createStore<{ picked: string | null; isPhysicalOnly: boolean }>({
  picked: null,
  isPhysicalOnly: false,
});

/** If a layer waits for a camera, the chosen one goes there. */
export const CameraPickerDialog = ({ onClose }: { onClose: () => void }) => {
  const { addCamera, cancelRelink, refreshDevices, waitingSlot } = useCapture().actions;
  const state = useStudio((all) => all);
  const { picked, isPhysicalOnly } = useStore(choices, (all) => all);
  const [isAdding, setAdding] = useState(false);
  const isShown = useIsShown();
  const [waitingId] = useState(() => waitingSlot('camera'));
  const waiting = state.cameraSources.find(({ id }) => id === waitingId);

  // A layer that waits has an id, too, but perhaps that of another camera by now.
  const shownIn = (canvases: readonly Composition[]) =>
    canvases.flatMap(({ cameraSources }) => cameraSources.filter(({ enabled }) => enabled));
  const shown = { here: shownIn([state]), inScenes: shownIn(canvasesOf(state)) };
  const rows = cameraRows(state.cameras, shown.inScenes, isPhysicalOnly);
  const likely = likelyCamera(state.cameras, waiting?.deviceLabel, shown);
  const selected = selectedRow(rows, picked, likely?.deviceId ?? state.selectedCameraId);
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
