import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { StudioPreparingScreen } from '../features/auth/screens/StudioPreparingScreen';
import type { GivenSession } from '../features/auth/session/operatorSession';
import { getSessionTokenManager } from '../features/auth/session/sessionTokenManager';
import type { StudioSession } from '../features/auth/session/studioSession';
import { NoticeStack, PanelErrorBoundary } from '../ui';
import { RecoveryBanner, SilentVeroBanner, VeroFailureModal } from './broadcast';
import { ScreenPickerHost } from './capture';
import { createStudioRuntime, type StudioRuntime } from './createStudioRuntime';
import { BroadcastHub } from './destinations';
import { StudioRuntimeProvider, useStudio, useStudioActions } from './runtime';
import { SilentShareNotice, SourceDialogs } from './sources';
import {
  ExitStudioDialog,
  NoticeModalHost,
  StudioSettlingGate,
  StudioShell,
  StudioUiProvider,
  useStudioUi,
} from './workspace';

export type StudioProps = {
  session: StudioSession;
  onLogout: () => void;
  /** The service has ended the session. */
  onSessionExpired: () => void;
  onSessionUpdate: (session: GivenSession) => void;
};

/** One runtime for the signed-in account, from the first drawing of the Studio to its last. */
const useRuntime = ({ session, onSessionExpired, onSessionUpdate }: StudioProps): StudioRuntime | undefined => {
  const [runtime, setRuntime] = useState<StudioRuntime>();
  const create = useEffectEvent(() =>
    createStudioRuntime({
      session,
      bridge: window.varnelo ?? {},
      tokens: getSessionTokenManager(),
      onAuthInvalid: onSessionExpired,
      onSessionUpdate,
    }),
  );
  useEffect(() => {
    const created = create();
    setRuntime(created);
    return created.dispose;
  }, []);
  useEffect(() => runtime?.adoptSession(session), [runtime, session]);
  return runtime;
};

const Notices = () => {
  const notice = useStudio((state) => state.noticeModal);
  const { closeNoticeModal, showNoticeModal, stopSending } = useStudioActions();
  return (
    <NoticeModalHost
      notice={notice}
      closeNoticeModal={closeNoticeModal}
      showNoticeModal={showNoticeModal}
      stopSending={stopSending}
      reveal={{ snapshot: window.varnelo?.snapshot?.reveal, recording: window.varnelo?.recording?.reveal }}
    />
  );
};

const BroadcastAlerts = () => {
  const { openSurface } = useStudioUi();
  const { unmuteAllMicrophones } = useStudioActions();
  return (
    <NoticeStack>
      <RecoveryBanner />
      <SilentVeroBanner onOpenMixer={() => openSurface('operations-audio-mixer')} onUnmute={unmuteAllMicrophones} />
    </NoticeStack>
  );
};

/** A failure in the shell replaces the shell only: dialogs and what goes out live on. */
const Workspace = ({ onLogout }: { onLogout: () => void }): ReactNode => (
  <StudioUiProvider>
    <PanelErrorBoundary label="Studio workspace">
      <StudioShell onLogout={onLogout} />
    </PanelErrorBoundary>
    <SourceDialogs />
    <SilentShareNotice />
    <ScreenPickerHost />
    <BroadcastHub />
    <BroadcastAlerts />
    <VeroFailureModal />
    <Notices />
    <ExitStudioDialog />
  </StudioUiProvider>
);

export const Studio = (props: StudioProps) => {
  const runtime = useRuntime(props);
  if (!runtime) return <StudioPreparingScreen />;
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <StudioSettlingGate>
        <Workspace onLogout={props.onLogout} />
      </StudioSettlingGate>
    </StudioRuntimeProvider>
  );
};
