/*
 * Writes the contributor's session to the store, either by merging fields into the present session
 * or by starting again from the empty one, which also clears the metrics.
 */
import { patch, type Store } from '../../store';
import { type ContributorSession, noContribution, type StudioState } from '../runtime';

export const patchSession = (store: Store<StudioState>, fields: Partial<ContributorSession>): void =>
  store.update((state) => ({ ...state, contributorSession: { ...state.contributorSession, ...fields } }));

/** Replaces the session by an empty one with these fields. */
export const resetSession = (store: Store<StudioState>, fields: Partial<ContributorSession> = {}): void =>
  patch(store, { contributorSession: { ...noContribution, ...fields }, contributorMetrics: null });
