/*
 * Asks before leaving the Studio, and behaves differently on the desktop and in a browser. On the
 * desktop, confirming ends the show and then closes the window; in a browser it only closes the
 * dialog and explains that the tab stays open. Whether a close function was found decides both the
 * wording and the path taken.
 */
import { storageTrouble } from '../../../config/accountStorage';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { useStore } from '../../../store';
import { AppModal } from '../../../ui';
import { useEventLog } from '../../logs';
import { isBroadcasting, useNotices, useStudio } from '../../runtime';
import { endedByLeaving, savedLater } from './questions';
import { useShowEnd } from './useShowEnd';

/** Opens whenever the operator closes the window of the Studio. */
export const ExitStudioDialog = ({ onClose }: { onClose: () => void }) => {
  const isVero = useStudio(isBroadcasting);
  const isRecording = useStudio((state) => state.isRecordingLocal);
  // The title in veroSetup wins while that object exists; otherwise the title of the state itself
  // is used.
  const title = useStudio((state) => (state.veroSetup ?? state).streamTitle);
  const ended = useStudio(endedByLeaving);
  const later = useStudio(savedLater);
  const trouble = useStore(storageTrouble, (reason) => reason);
  const kept = trouble ? `${trouble} Your latest changes cannot be saved.` : 'Your scenes are kept.';
  const { showNoticeModal } = useNotices().actions;
  const endShow = useShowEnd();
  const { prepareToClose } = useEventLog().actions;

  // Undefined in a browser, and also on a desktop whose bridge does not offer the function. Both
  // cases take the browser path.
  const confirmClose = readStudioCapabilities().runtime === 'desktop' ? window.varnelo?.app?.confirmClose : undefined;
  const text = [
    // In a browser nothing ends yet: only the operator can close the tab.
    ...(confirmClose ? [ended, later, 'Your cameras and microphone will turn off.'] : []),
    kept,
  ];

  // The order matters on the desktop: the show has to end while the window still exists, and the
  // log is prepared before confirmClose, which comes last. The browser path does not end the show.
  const leave = async () => {
    if (confirmClose) {
      // Otherwise the next start would treat this as a failure.
      await endShow();
      prepareToClose();
      confirmClose();
      return;
    }
    onClose();
    showNoticeModal({
      title: 'Studio remains open in this tab',
      text: `Camera and microphone access will stop when you close the browser tab. ${kept}`,
    });
  };

  return (
    <AppModal
      open
      variant="system-exit"
      title="Exit Studio?"
      text={text.filter(Boolean).join(' ')}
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
