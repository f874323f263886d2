import { Info, TriangleAlert } from 'lucide-react';
import { AppModal, Button, friendlyConnectionError, Notice, PassingNotice } from '../../../ui';
import type { StudioNotice } from '../../runtime';

type Reveal = (file: { filePath: string }) => Promise<{ ok: boolean; message?: string }>;

type NoticeModalHostProps = {
  notice: StudioNotice;
  closeNoticeModal: () => void;
  showNoticeModal: (notice: StudioNotice) => void;
  /** Shows a saved file in the file manager. */
  reveal: { snapshot: Reveal | undefined; recording: Reveal | undefined };
  /** Stops sending without waiting for the service. */
  stopSending?: () => void;
  /** The operator stays on air after all. */
  keepVero?: () => void;
  stopRecording?: () => void;
  retryDevice?: (device: 'camera' | 'microphone') => void;
};

const FOLDERS = {
  'reveal-snapshot': {
    file: 'snapshot',
    title: 'Unable to open the snapshots folder',
    text: 'The snapshots folder could not be opened.',
  },
  'reveal-recording': {
    file: 'recording',
    title: 'Unable to open recording folder',
    text: 'The recording folder could not be opened.',
  },
} as const;

/** Words with the name of a file are shown as they are. They must not be taken for a connection error. */
const shownWords = ({ title, text, action, isVerbatim }: StudioNotice): Pick<StudioNotice, 'title' | 'text'> =>
  isVerbatim || (action !== undefined && 'filePath' in action)
    ? { title, text }
    : { title: friendlyConnectionError(title), text: friendlyConnectionError(text) };

const acceptanceOf =
  (
    { action }: StudioNotice,
    { closeNoticeModal, showNoticeModal, reveal, ...host }: Omit<NoticeModalHostProps, 'notice'>,
  ) =>
  async () => {
    // The notice stays open until the device works.
    if (action?.kind === 'retry-device') return host.retryDevice?.(action.device);
    closeNoticeModal();
    if (!action) return;
    if (action.kind === 'stop-sending') return host.stopSending?.();
    if (action.kind === 'stop-recording') return host.stopRecording?.();
    const folder = FOLDERS[action.kind];
    const answer = await reveal[folder.file]?.({ filePath: action.filePath });
    if (answer?.ok) return;
    showNoticeModal({ title: folder.title, text: answer?.message || folder.text, acceptText: 'Close' });
  };

/** Long enough to reach the button that shows the file. */
const DONE_STANDS_MS = 15_000;

/** The same notice in the corner. */
export const CornerNotice = ({ notice, ...host }: NoticeModalHostProps) => {
  const shared = {
    ...shownWords(notice),
    onDismiss: host.closeNoticeModal,
    children: notice.action && <Button onClick={acceptanceOf(notice, host)}>{notice.acceptText}</Button>,
  };
  if (!notice.isDone) return <Notice {...shared} icon={TriangleAlert} tally="alert" />;
  return <PassingNotice {...shared} icon={Info} newsId={notice.text} standsMs={DONE_STANDS_MS} />;
};

export const NoticeModalHost = ({ notice, ...host }: NoticeModalHostProps) => {
  const { acceptText, link, linkTitle, action } = notice;
  return (
    <AppModal
      open
      {...shownWords(notice)}
      acceptText={acceptText ?? 'Got it'}
      declineText="Close"
      singleAction={!action}
      link={link}
      linkTitle={linkTitle}
      onConfirm={acceptanceOf(notice, host)}
      onCancel={host.closeNoticeModal}
      {...(action?.kind === 'stop-sending' && {
        acceptKind: 'air',
        declineText: 'Keep Vero',
        comesByItself: true,
        onCancel: host.keepVero,
        onClose: host.closeNoticeModal,
      })}
    />
  );
};
