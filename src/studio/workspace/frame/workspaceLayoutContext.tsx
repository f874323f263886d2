/*
 * Hands the workspace layout service down through a React context, with a hook that selects a part
 * of its `state`.
 */
import { createContext, useContext } from 'react';
import { useStore } from '../../../store';
import type { WorkspaceLayoutService, WorkspaceLayoutState } from '../layout/workspaceLayout';

/**
 * Undefined by default, so that a read without a provider throws instead of working on a made-up
 * layout.
 */
const LayoutContext = createContext<WorkspaceLayoutService | undefined>(undefined);
export const WorkspaceLayoutProvider = LayoutContext;

export const useWorkspaceLayout = (): WorkspaceLayoutService => {
  const layout = useContext(LayoutContext);
  if (!layout) throw new Error('The workspace layout was read outside of the shell.');
  return layout;
};
export const useWorkspaceLayoutState = <Selected,>(select: (state: WorkspaceLayoutState) => Selected): Selected =>
  useStore(useWorkspaceLayout().state, select);
