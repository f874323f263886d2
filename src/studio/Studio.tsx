/*
 * Builds the runtime for a signed-in session and shows a waiting screen until it exists.
 * `useRuntime` first asks about an interrupted broadcast and creates the runtime with the answer.
 * From then on it hands new sessions to that same runtime and reports outwards whether work is
 * going on. `Studio` passes the runtime to the provider, inside which the workspace, its notices
 * and its dialogs are mounted. Unmounting disposes of the runtime.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { StudioPreparingScreen } from '../features/auth/screens/StudioPreparingScreen';
import type { GivenSession } from '../features/auth/session/operatorSession';
import type { RegistrationGate } from '../features/auth/session/registrationGate';
import { getSessionTokenManager } from '../features/auth/session/sessionTokenManager';
import type { StudioSession } from '../features/auth/session/studioSession';
import { NoticeStack, PanelErrorBoundary } from '../ui';
import { askForInterrupted, type Interrupted, VeroFailureModal } from './broadcast';
import { createStudioRuntime, type RunningStudio } from './createStudioRuntime';
import { Dialogs } from './Dialogs';
import { BroadcastHub, TelegramConnectDialog } from './destinations';
import { DeviceSetupHost } from './deviceSetup';
import { HandleModal } from './handle';
import { News } from './news';
import { Projects } from './projects';
import { isAtWork, StudioRuntimeProvider, watch } from './runtime';
import { StudioUiProvider } from './selection';
import { SettingsDialog } from './settings';
import { ShareSoundHint, SourceDialogs } from './sources';
import { ContactSupport, SupportNotice } from './support';
import { RoomQuestion, ScreenPicker } from './webinar';
import { WebOverlayInteractWindow } from './webOverlays';
import {
  AfterwardsNotice,
  NoticeDialog,
  RefusedSignInNotice,
  ShowNotices,
  StudioSettlingGate,
  StudioShell,
} from './workspace';

export type StudioProps = {
  session: StudioSession;
  onLogout: () => void;
  /** The service has ended the session. */
  onSessionExpired: () => void;
  onSessionUpdate: (session: GivenSession) => void;
  /** Reports if a broadcast or a recording is running. Until it ends, the operator must stay in the Studio. */
  onWork: (isAtWork: boolean) => void;
  /** The sign-in step that the operator has to do after the broadcast or recording. */
  asksAfterwards: RegistrationGate;
};

/** Creates the runtime of the signed-in account, and ends it when the Studio closes. */
const useRuntime = ({ session, onSessionExpired, onSessionUpdate, onWork }: StudioProps): RunningStudio | undefined => {
  const [runtime, setRuntime] = useState<RunningStudio>();
  // An effect event sees the props of the latest render, so a session that was renewed while the
  // question below was open is the one used here. It also keeps the props out of the effect's
  // dependencies. Listed there, each new session would dispose of the runtime and build another
  // one.
  const create = useEffectEvent((interrupted: Interrupted | undefined) =>
    createStudioRuntime({
      session,
      interrupted,
      bridge: window.varnelo ?? {},
      tokens: getSessionTokenManager(),
      onAuthInvalid: onSessionExpired,
      onSessionUpdate,
    }),
  );
  useEffect(() => {
    // The cleanup needs its own reference, because the `runtime` state that this closure sees is
    // still undefined.
    let created: RunningStudio | undefined;
    let isGone = false;
    askForInterrupted(window.varnelo?.stream).then((interrupted) => {
      // If the Studio closes before the answer comes, the cleanup has already run. A runtime
      // created now would never be disposed of.
      if (isGone) return;
      created = create(interrupted);
      setRuntime(created);
    });
    return () => {
      isGone = true;
      created?.dispose();
    };
  }, []);
  // Runs when the runtime first appears and again for each new `session`, so a renewed sign-in
  // reaches the running Studio without a restart.
  useEffect(() => runtime?.adoptSession(session), [runtime, session]);
  useEffect(() => {
    if (!runtime) return;
    // Reports the present state at once, so that the parent does not have to wait for a change.
    // This matters if the runtime is already at work when the effect runs. What `watch` returns
    // serves as the effect's cleanup.
    onWork(isAtWork(runtime.store.getState()));
    return watch(runtime.store, isAtWork, onWork);
  }, [runtime, onWork]);
  return runtime;
};

type WorkspaceProps = Pick<StudioProps, 'onLogout' | 'asksAfterwards'> & { runtime: RunningStudio };

/** If the shell crashes, only the shell is replaced. The dialogs and the broadcast continue. */
const Workspace = ({ runtime, onLogout, asksAfterwards }: WorkspaceProps): ReactNode => (
  <StudioUiProvider>
    <PanelErrorBoundary label="Studio workspace">
      <StudioShell runtime={runtime} recordHotkey={runtime.tellOfUse} onLogout={onLogout} />
    </PanelErrorBoundary>
    <SourceDialogs />
    <ScreenPicker />
    <WebOverlayInteractWindow />
    <BroadcastHub />
    <TelegramConnectDialog />
    <SettingsDialog />
    <DeviceSetupHost />
    <Projects />
    <HandleModal />
    <NoticeStack>
      <AfterwardsNotice asks={asksAfterwards} />
      <RefusedSignInNotice onSignInAgain={onLogout} />
      <ShowNotices />
      <ShareSoundHint />
      <SupportNotice />
    </NoticeStack>
    <VeroFailureModal />
    <ContactSupport />
    <News />
    <NoticeDialog />
    <Dialogs />
    <RoomQuestion />
  </StudioUiProvider>
);

export const Studio = (props: StudioProps) => {
  const runtime = useRuntime(props);
  // `Workspace` and the provider need a finished runtime, so nothing of them mounts before the
  // question about the interrupted broadcast is answered.
  if (!runtime) return <StudioPreparingScreen />;
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <StudioSettlingGate>
        <Workspace {...props} runtime={runtime} />
      </StudioSettlingGate>
    </StudioRuntimeProvider>
  );
};
