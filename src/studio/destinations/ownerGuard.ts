import type { Store } from '../../store';
import { isContributing, type Notices, type StudioState } from '../runtime';

/** Whether the production is the operator's own. If it is not, a notice says so. */
export const createOwnerGuard =
  ({ store, notices }: { store: Store<StudioState>; notices: Notices }) =>
  (refusal: string): boolean => {
    if (!isContributing(store.getState())) return true;
    notices.showNoticeModal({ title: 'Owner controls unavailable', text: refusal });
    return false;
  };
export type OwnerGuard = ReturnType<typeof createOwnerGuard>;
