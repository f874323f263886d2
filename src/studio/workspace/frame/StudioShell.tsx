import './frame.css';
import { useEffect, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { stableAccountId } from '../../../features/auth/session/studioSession';
import { Button, classes } from '../../../ui';
import { useStudio, useStudioRuntime } from '../../runtime';
import { WorkspaceDock } from '../dock/WorkspaceDock';
import { createWorkspaceLayout } from '../layout/workspaceLayout';
import { useDockPanels } from './panelTable';
import { TopBar } from './TopBar';
import { useWorkspaceLayout, useWorkspaceLayoutState, WorkspaceLayoutProvider } from './workspaceLayoutContext';

const Dock = () => {
  const service = useWorkspaceLayout();
  const layout = useWorkspaceLayoutState((state) => state.layout);
  const customizing = useWorkspaceLayoutState((state) => state.customizing);
  const panels = useDockPanels();
  return (
    <main className="workspace">
      <WorkspaceDock layout={layout} panels={panels} actions={service} customizing={customizing} />
      {customizing && (
        <div className="workspace__customising" role="status">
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

/** The operator's working screen: the top bar, and under it the panels as they have arranged them. */
export const StudioShell = ({ onLogout }: { onLogout: () => void }) => {
  const { session } = useStudioRuntime();
  const isVero = useStudio((state) => state.isVero);
  const [layout] = useState(() =>
    createWorkspaceLayout({
      userId: stableAccountId(session().user),
      token: () => session().token,
      remoteContributionInvites: readStudioCapabilities().remoteContributionInvites,
      bridge: window.varnelo ?? {},
      storage: window.localStorage,
      page: window,
    }),
  );
  useEffect(() => layout.dispose, [layout]);

  return (
    <WorkspaceLayoutProvider value={layout}>
      <div className={classes('app', isVero && 'app--live')}>
        <TopBar onLogout={onLogout} />
        <Dock />
      </div>
    </WorkspaceLayoutProvider>
  );
};
