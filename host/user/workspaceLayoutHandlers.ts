import type { StoredWorkspaceLayout } from '../../bridge/app/workspaceLayout';
import type { Failure, Result } from '../../bridge/declaration';
import { isRecord } from '../../bridge/reading';
import { unreadableAnswer } from '../api/failures';
import { askUserApi, signInAgain, type UserRecords } from './userApi';

const PATH = 'users/studio-workspace-layout';

const timeOf = (value: unknown): string | null => (typeof value === 'string' ? value : null);

const withoutLayout = (failure: Failure) => ({ ...failure, layout: null });

/** Stores the account's layout at the service. Only the page interprets it. */
export const registerWorkspaceLayoutHandlers = ({ bridge, clients, account }: UserRecords): void => {
  bridge.answer('workspaceLayout', 'load', async (payload): Promise<Result<StoredWorkspaceLayout>> => {
    const token = account.tokenFromPayload(payload);
    if (!token) return withoutLayout(signInAgain);
    const fallback = 'Unable to load Studio workspace layout.';
    const answer = await askUserApi(clients, { path: PATH, method: 'GET', token, fallback });
    if (!answer.ok) return withoutLayout(answer);
    const { layout, updatedAt, ok: _, ...others } = answer.fields;
    // A service that has no layout may leave it out, and the page then sends its own. Any other answer without one must
    // not be mistaken for that.
    if (layout === undefined && Object.keys(others).length > 0)
      return withoutLayout({ ok: false, message: unreadableAnswer().message });
    return { ok: true, layout: isRecord(layout) ? layout : null, updatedAt: timeOf(updatedAt) };
  });

  bridge.answer('workspaceLayout', 'save', async (payload): Promise<Result<{ updatedAt: string | null }>> => {
    const token = account.tokenFromPayload(payload);
    if (!token) return signInAgain;
    if (!isRecord(payload?.layout)) return { ok: false, message: 'A valid workspace layout is required.' };
    const fallback = 'Unable to save Studio workspace layout.';
    const body = { layout: payload.layout };
    const answer = await askUserApi(clients, { path: PATH, method: 'PUT', token, body, fallback });
    return answer.ok ? { ok: true, updatedAt: timeOf(answer.fields.updatedAt) } : answer;
  });
};
