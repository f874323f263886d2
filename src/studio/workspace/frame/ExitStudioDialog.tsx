import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { AppModal } from '../../../ui';
import { useEventLog } from '../../logs';
import { isBroadcasting, useNotices, useStudio } from '../../runtime';
import { endedByLeaving } from './questions';

/** Asked whenever the window is to close while the Studio is shown. */
export const ExitStudioDialog = ({ onClose }: { onClose: () => void }) => {
  const isVero = useStudio(isBroadcasting);
  const isRecording = useStudio((state) => state.isRecordingLocal);
  const title = useStudio((state) => state.streamTitle);
  const ended = useStudio(endedByLeaving);
  const { showNoticeModal } = useNotices().actions;
  const { prepareToClose } = useEventLog().actions;

  const confirmClose = readStudioCapabilities().runtime === 'desktop' ? window.varnelo?.app?.confirmClose : undefined;
  /** A tab ends nothing: only the operator can close it. */
  const consequences = confirmClose ? `${ended} Your cameras and microphone will turn off. ` : '';

  const leave = () => {
    if (confirmClose) {
      prepareToClose();
      confirmClose();
      return;
    }
    onClose();
    showNoticeModal({
      title: 'Studio remains open in this tab',
      text: 'Camera and microphone access will stop when you close the browser tab. Save any workspace changes you want to keep before leaving.',
    });
  };

  return (
    <AppModal
      open
      variant="system-exit"
      title="Exit Studio?"
      text={`${consequences}Save any changes to your workspace before you go.`.trim()}
      acceptText="Exit Studio"
      declineText="Cancel"
      {...((isVero || isRecording) && {
        contextTitle: title.trim() || 'Current production',
        contextText: isVero ? 'Vero now' : 'Recording',
      })}
      onConfirm={leave}
      onCancel={onClose}
    />
  );
};
