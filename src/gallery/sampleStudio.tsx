import { type ReactNode, useState } from 'react';
import { readStudioCapabilities } from '../config/studioCapabilities';
import { createStore } from '../store';
import type { StudioRuntime } from '../studio/createStudioRuntime';
import { createDestinations } from '../studio/destinations';
import {
  createDefaultStudioState,
  createNotices,
  createSettingsDialog,
  StudioRuntimeProvider,
  type StudioState,
} from '../studio/runtime';

const createSampleRuntime = (state: Partial<StudioState>): StudioRuntime => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), startupPhase: 'ready', ...state });
  const notices = createNotices(store);
  const { actions } = createDestinations({
    store,
    bridge: {},
    capabilities: readStudioCapabilities(),
    userId: '',
    session: () => ({ token: '', user: null }),
    notices,
    addLog: () => {},
    onAuthInvalid: () => {},
    storage: window.localStorage,
  });
  const refreshed = async () => {};
  return {
    store,
    actions: {
      ...notices,
      ...actions,
      ...createSettingsDialog(store),
      refreshAll: refreshed,
      refreshUserProfile: refreshed,
      dismissVeroGap: () => {},
    },
  } as unknown as StudioRuntime;
};

/** Parts of the Studio that read its state, at work on a state made up for them. */
export const SampleStudio = ({ state, children }: { state: Partial<StudioState>; children: ReactNode }) => {
  const [runtime] = useState(() => createSampleRuntime(state));
  return <StudioRuntimeProvider runtime={runtime}>{children}</StudioRuntimeProvider>;
};
