/*
 * Connects the RTMP dialog to the Studio's state and actions. It finds the input among the relays,
 * derives a layer id from it, and hands the live picture and the callbacks down to
 * `RtmpInputDialog`.
 */
import { useEffect } from 'react';
import { SourcePicture, useSourceSize } from '../../feeds';
import { useGuests } from '../../guests';
import { findRtmpInput, remoteLayerId } from '../../remote';
import { useStudio } from '../../runtime';
import { useSourceDialogs } from '../createSourceDialogs';
import { RtmpInputDialog } from './RtmpInputDialog';

/** The dialog of the RTMP input. While it is open, the Studio checks whether the encoder sends. */
export const RtmpInput = () => {
  const input = useStudio(({ relays }) => findRtmpInput(relays));
  const { watchRtmpInput, regenerateObsRtmpKey, addObsRtmpRelayToPreview } = useGuests().actions;
  const { closeSourceDialog } = useSourceDialogs().actions;
  // What `watchRtmpInput` returns becomes the effect's cleanup, so React ends the watch when the
  // dialog unmounts.
  useEffect(() => watchRtmpInput(closeSourceDialog), [watchRtmpInput, closeSourceDialog]);
  const sourceId = remoteLayerId(input?.id ?? '');
  // Until a size is known, `picture` is false and the dialog shows its note instead.
  const hasPicture = useSourceSize(sourceId) !== undefined;
  return (
    <RtmpInputDialog
      input={input}
      picture={hasPicture && <SourcePicture sourceId={sourceId} label="What the encoder sends" />}
      onRenewKey={() => void regenerateObsRtmpKey()}
      onAdd={() => addObsRtmpRelayToPreview() && closeSourceDialog()}
      onClose={closeSourceDialog}
    />
  );
};
