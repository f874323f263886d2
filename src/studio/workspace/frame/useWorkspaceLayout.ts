/*
 * Gives components the workspace layout service, as the area 'workspaceLayout', and a hook that
 * selects a part of its `state`.
 */
import { useStore } from '../../../store';
import { createArea } from '../../runtime';
import type { WorkspaceLayoutService, WorkspaceLayoutState } from '../layout/workspaceLayout';

export const useWorkspaceLayout = createArea<WorkspaceLayoutService>('workspaceLayout');

export const useWorkspaceLayoutState = <Selected>(select: (state: WorkspaceLayoutState) => Selected): Selected =>
  useStore(useWorkspaceLayout().state, select);
