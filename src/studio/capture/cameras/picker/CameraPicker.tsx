/*
 * Draws the dialog in which the operator picks a camera and checks its live picture. It keeps no
 * state: the rows, the selection and the preview come in as props, and each press goes back out
 * through a callback, so the owner decides what changes. The preview area and the main key both
 * read the same selection and preview outcome. While a camera is being added, the list, the filter
 * and Cancel are locked.
 */
import './cameraPicker.css';
import { Video, VideoOff } from 'lucide-react';
import { useCallback } from 'react';
import { Button, EmptyState, PickList, SourceDialogShell } from '../../../../ui';
import type { PreviewOutcome } from './cameraPreview';
import type { CameraRow } from './cameraRows';

export const LivePicture = ({ stream, label }: { stream: MediaStream; label: string }) => {
  // React calls this with the element and later runs the returned function to detach the stream.
  // `useCallback` keeps the function the same for one stream. A new function on each render would
  // make React detach and attach the stream every time, which interrupts the picture.
  const play = useCallback(
    (video: HTMLVideoElement) => {
      video.srcObject = stream;
      return () => {
        video.srcObject = null;
      };
    },
    [stream],
  );
  return <video ref={play} aria-label={`Live picture of the camera ${label}`} autoPlay muted playsInline />;
};

type CameraPickerProps = {
  /** Also the word on the main key. */
  title: string;
  rows: readonly CameraRow[];
  /**
   * Undefined if no row is left to select, for example when the filter hides them all.
   */
  selected: CameraRow | undefined;
  preview: PreviewOutcome;
  isPhysicalOnly: boolean;
  isAdding: boolean;
  onPick: (deviceId: string) => void;
  /**
   * Gets the value to apply, not a toggle: a press while `isPhysicalOnly` is false passes true.
   */
  onFilter: (isPhysicalOnly: boolean) => void;
  onRetry: () => void;
  /**
   * Needs a selection and a preview without a failure. A preview that is still opening does not
   * block it.
   */
  onAdd: () => void;
  onClose: () => void;
};

const Preview = ({ selected, preview: { stream, failure }, onRetry }: CameraPickerProps) => {
  if (!selected) return <EmptyState icon={Video} title="No camera selected" />;
  if (failure)
    return (
      <EmptyState isAlert icon={VideoOff} title={failure.title} text={failure.advice}>
        <Button onClick={onRetry}>Try again</Button>
      </EmptyState>
    );
  // Neither a stream nor a failure means that the camera is still opening, or that its preview was
  // closed for adding.
  return stream ? <LivePicture stream={stream} label={selected.label} /> : <span className="spinner" />;
};

export const CameraPicker = (props: CameraPickerProps) => {
  const { title, rows, selected, preview, isPhysicalOnly, isAdding, onPick, onFilter, onAdd, onClose } = props;
  return (
    <SourceDialogShell
      title={title}
      description="Choose a physical or virtual camera and verify the preview."
      onClose={onClose}
      picture={
        <div className="camera-picker__preview">
          <Preview {...props} />
        </div>
      }
      bodyClassName="camera-picker"
      foot={
        <>
          <Button disabled={isAdding} onClick={onClose}>
            Cancel
          </Button>
          <Button
            kind="main"
            className="btn--steady"
            disabled={!selected || preview.failure !== undefined}
            isBusy={isAdding}
            onClick={onAdd}
          >
            {isAdding ? 'Adding…' : title}
          </Button>
        </>
      }
    >
      <div className="camera-picker__head">
        <h3>Cameras</h3>
        <Button
          kind="quiet"
          aria-pressed={isPhysicalOnly}
          disabled={isAdding}
          onClick={() => onFilter(!isPhysicalOnly)}
        >
          {isPhysicalOnly ? 'Physical cameras only' : 'Physical and virtual cameras'}
        </Button>
      </div>
      {rows.length > 0 ? (
        <PickList
          label="Cameras"
          picked={selected?.deviceId ?? null}
          onPick={onPick}
          picks={rows.map(({ deviceId, label, detail }) => ({
            id: deviceId,
            icon: Video,
            name: label,
            more: detail,
            isDisabled: isAdding,
          }))}
        />
      ) : (
        <p className="note camera-picker__none">No physical cameras found. Connect one or show virtual cameras.</p>
      )}
    </SourceDialogShell>
  );
};
