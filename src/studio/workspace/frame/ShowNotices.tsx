import {
  EmptyVeroAlert,
  GapNotice,
  HiddenWindowNotice,
  LostWindowNotice,
  MissedNotices,
  NotOnVero,
  RecoveryBanner,
  SoloOver,
  StreamWarning,
  useBroadcast,
  VeroFailureNotice,
} from '../../broadcast';
import { InvitationRequest } from '../../contributor';
import { BackstageNotice, CameraOffNotice, JoinRequest, ShareRequest } from '../../guests';
import { useRecording } from '../../recording';
import { openNotices, type StudioNotice, useNotices, useStudio } from '../../runtime';
import { useStudioUi } from '../../selection';
import { MonitorNotice, TimesUpNotice, UnreachedRoomNotice } from '../../webinar';
import { CornerNotice, NoticeModalHost } from '../cards';

type ShownNoticeProps = { notice: StudioNotice; in: typeof CornerNotice | typeof NoticeModalHost };

const ShownNotice = ({ notice, in: Host }: ShownNoticeProps) => {
  const { closeNoticeModal, showNoticeModal, retryDevice } = useNotices().actions;
  const { stopSending, keepVero } = useBroadcast().actions;
  const { stopLocalRecording } = useRecording().actions;
  return (
    <Host
      notice={notice}
      closeNoticeModal={() => closeNoticeModal(notice.title)}
      showNoticeModal={showNoticeModal}
      stopSending={stopSending}
      keepVero={keepVero}
      stopRecording={stopLocalRecording}
      retryDevice={retryDevice}
      reveal={{ snapshot: window.varnelo?.snapshot?.reveal, recording: window.varnelo?.recording?.reveal }}
    />
  );
};

/** The newest notice that lies over the desk. Its title is its key, so that a double click does not close two. */
export const NoticeDialog = () => {
  const notice = useStudio((state) => openNotices(state).findLast(({ isInCorner }) => !isInCorner));
  return notice && <ShownNotice key={notice.title} notice={notice} in={NoticeModalHost} />;
};

const CornerNotices = ({ isAlone }: { isAlone: boolean }) => {
  const noticeModal = useStudio((state) => state.noticeModal);
  const noticesBelow = useStudio((state) => state.noticesBelow);
  return openNotices({ noticesBelow, noticeModal })
    .filter(({ isInCorner }) => isAlone || isInCorner)
    .map((notice) => <ShownNotice key={notice.title} notice={notice} in={CornerNotice} />);
};

/**
 * Everything that the operator has to know during a show. `isAlone`: for another Studio window, which has no dialogs and
 * may be the only one in view, so it also shows what lies over the main one.
 */
export const ShowNotices = ({ isAlone = false }: { isAlone?: boolean }) => {
  const { openSurface } = useStudioUi();
  return (
    <>
      <GapNotice />
      <StreamWarning />
      <EmptyVeroAlert />
      <NotOnVero />
      <LostWindowNotice />
      <HiddenWindowNotice />
      <SoloOver />
      <MonitorNotice />
      <CornerNotices isAlone={isAlone} />
      <CameraOffNotice />
      <BackstageNotice isAlone={isAlone} />
      {/* The end of the stack is in view. The show is lost, or somebody speaks and nobody hears them: no other trouble
          hides that. */}
      <VeroFailureNotice isAlone={isAlone} />
      <RecoveryBanner />
      <UnreachedRoomNotice />
      <MissedNotices onOpenMixer={() => openSurface('operations-audio-mixer')} />
      <JoinRequest />
      <ShareRequest />
      <TimesUpNotice />
      <InvitationRequest />
    </>
  );
};
