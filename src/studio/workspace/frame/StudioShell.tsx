/*
 * Draws the operator's screen and, while it is mounted, ties the shortcuts and the other Studio
 * windows to one runtime. The state decides between the webinar's workspace and the dock;
 * everything around them is mounted in both cases. The dock takes its layout from the layout
 * service and its panels from the panel table, and works with one merged set of actions. Shortcuts
 * and sharing are set up in effects that return their clean-up, so a change of runtime ends the
 * old ones before new ones begin.
 */
import './frame.css';
import { type RefObject, useEffect, useMemo, useRef } from 'react';
import { Button, classes } from '../../../ui';
import { OwnPhoneStrip } from '../../contributor';
import { isOnAir, type StudioRuntime, type StudioState, useStudio } from '../../runtime';
import { useStudioUi } from '../../selection';
import { RoutingStudio } from '../../sound';
import { TeleprompterPanel } from '../../teleprompter';
import { WebinarWorkspace } from '../../webinar';
import { WorkspaceDock } from '../dock/WorkspaceDock';
import { createStudioHotkeys, type HotkeyRecord } from '../hotkeys/studioHotkeys';
import { WorkspaceManagerWindow } from '../manager/WorkspaceManagerWindow';
import { OperatorSurfaceHost } from '../surfaces/OperatorSurfaceHost';
import { floatsInWindows, usePanelWindows } from '../windows/panelWindows';
import { shareStudio } from '../windows/sharedStudio';
import { useStudioWindows } from '../windows/studioWindows';
import { Confirmations } from './Confirmations';
import { commandMeans, createStudioCommands } from './commands';
import { isWebinarShown } from './isWebinarShown';
import { useDockPanels } from './panelTable';
import { Stage } from './Stage';
import { StageLegend } from './StageBar';
import { TopBar } from './TopBar';
import { useWorkspaceLayout, useWorkspaceLayoutState } from './useWorkspaceLayout';

const Dock = ({ accountButton }: { accountButton: RefObject<HTMLElement | null> }) => {
  const service = useWorkspaceLayout();
  const layout = useWorkspaceLayoutState((state) => state.layout);
  const customizing = useWorkspaceLayoutState((state) => state.customizing);
  const isManagerOpen = useWorkspaceLayoutState((state) => state.managerOpen);
  const panels = useDockPanels();
  const panelWindows = usePanelWindows();
  const isExternal = floatsInWindows();
  // Where both objects have an action of the same name, the one spread last wins: the window
  // actions if panels float in windows of their own, otherwise the layout service. Swapping the
  // order would send such calls to the other side.
  const actions = useMemo(
    () => (isExternal ? { ...service, ...panelWindows } : { ...panelWindows, ...service }),
    [service, panelWindows, isExternal],
  );
  return (
    <main className="workspace">
      <WorkspaceDock
        layout={layout}
        panels={panels}
        actions={actions}
        customizing={customizing}
        floatingMode={isExternal ? 'external' : 'internal'}
      />
      {isManagerOpen && <WorkspaceManagerWindow panels={panels} returnFocusRef={accountButton} />}
      {customizing && !isManagerOpen && (
        <div className="workspace__customizing" role="status">
          <span className="grow">Customize layout · drag tabs, resize splits, float or remove optional panels</span>
          <Button onClick={() => service.setManagerOpen(true)}>Panels</Button>
          <Button kind="main" onClick={service.finishCustomize}>
            Done
          </Button>
        </div>
      )}
    </main>
  );
};

/**
 * Being on Vero is tested first, so a Studio on air with an empty canvas still reads 'vero'.
 * Otherwise one entry in any of these five lists is enough for 'ready'.
 */
const coreStateOf = (state: StudioState): 'vero' | 'empty' | 'ready' => {
  if (state.isVero) return 'vero';
  const { screenShares, cameraSources, remoteSources, imageLayers, destinations } = state;
  const made = [screenShares, cameraSources, remoteSources, imageLayers, destinations];
  return made.some(({ length }) => length > 0) ? 'ready' : 'empty';
};

/**
 * The handlers are built once for a runtime and ui, not for each key press, so they have to read
 * the state when they are called. React calls `dispose` apart from its object, so it must not need
 * `this`.
 */
const useStudioHotkeys = (runtime: StudioRuntime, recordHotkey: HotkeyRecord | undefined) => {
  const ui = useStudioUi();
  useEffect(
    () =>
      createStudioHotkeys({
        handlers: createStudioCommands(commandMeans(runtime), ui),
        ...(recordHotkey && { record: recordHotkey }),
      }).dispose,
    [runtime, recordHotkey, ui],
  );
};

const useSharedStudio = (runtime: StudioRuntime) => {
  const ui = useStudioUi();
  useEffect(() => {
    // Sharing comes before `start`, so whatever the start sets off finds the studio shared
    // already. The clean-up ends only the sharing. A change of `ui` alone runs both again on the
    // same runtime, so `start` must bear a second call.
    const end = shareStudio({ runtime, ui });
    useStudioWindows.of(runtime).start();
    return end;
  }, [runtime, ui]);
};

type StudioShellProps = {
  /** For the shortcuts and the other Studio windows. */
  runtime: StudioRuntime;
  /**
   * If it is left out, the shortcuts are created with no `record` key at all, not with an
   * undefined one.
   */
  recordHotkey?: HotkeyRecord;
  onLogout: () => void;
};

/** The operator's main screen: the top bar, and below it the dock or the webinar's workspace. */
export const StudioShell = ({ runtime, recordHotkey, onLogout }: StudioShellProps) => {
  // A change here unmounts one workspace and mounts the other, so what must survive the switch
  // cannot live in the state of their components.
  const isWebinar = useStudio(isWebinarShown);
  const isLive = useStudio(isOnAir);
  // Shared by two children: the top bar gets it for the account button, and the dock hands it to
  // the workspace manager as the place where focus returns.
  const accountButton = useRef<HTMLButtonElement>(null);
  const { openStudioWindow } = useStudioWindows().actions;
  useStudioHotkeys(runtime, recordHotkey);
  useSharedStudio(runtime);
  return (
    <div className={classes('app', isLive && 'app--live')} data-studio-core-state={useStudio(coreStateOf)}>
      <TopBar onLogout={onLogout} accountButton={accountButton} />
      <OwnPhoneStrip />
      {isWebinar ? (
        <WebinarWorkspace stage={<Stage bus="preview" />} stageControls={<StageLegend bus="preview" />} />
      ) : (
        <Dock accountButton={accountButton} />
      )}
      <TeleprompterPanel onOpenPresenter={() => openStudioWindow('teleprompter')} />
      <OperatorSurfaceHost />
      <Confirmations />
      <RoutingStudio />
    </div>
  );
};
