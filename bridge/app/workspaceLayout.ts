import { call, type Result } from '../declaration';

/** The layout that the service stores for the account; `null` when it has none. */
export type StoredWorkspaceLayout = { layout: object | null; updatedAt: string | null };

export const workspaceLayout = {
  domain: 'workspace-layout',
  members: {
    load: call<{ token?: string }, Result<StoredWorkspaceLayout>>(),
    save: call<{ token?: string; layout: object }, Result<{ updatedAt: string | null }>>(),
  },
};
