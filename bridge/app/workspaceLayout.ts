import { call, type Result } from '../declaration';

/** The workspace as the service keeps it for the account; null when it keeps none. */
export type StoredWorkspaceLayout = { layout: object | null; updatedAt: string | null };

export const workspaceLayout = {
  domain: 'workspace-layout',
  members: {
    load: call<{ token?: string }, Result<StoredWorkspaceLayout>>(),
    save: call<{ token?: string; layout: object }, Result<{ updatedAt: string | null }>>(),
  },
};
