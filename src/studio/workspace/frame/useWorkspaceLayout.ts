import { useStore } from '../../../store';
import { useStudioRuntime } from '../../runtime';
import type { WorkspaceLayoutService, WorkspaceLayoutState } from '../layout/workspaceLayout';

export const useWorkspaceLayout = (): WorkspaceLayoutService => useStudioRuntime().workspaceLayout;

export const useWorkspaceLayoutState = <Selected>(select: (state: WorkspaceLayoutState) => Selected): Selected =>
  useStore(useWorkspaceLayout().state, select);
