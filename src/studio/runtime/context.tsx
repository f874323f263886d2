/*
 * Hands one Studio runtime down the React tree, from which components select state or take
 * actions. Both ways go through `useStudioRuntime`, so both need the provider above them.
 */
import { createContext, type ReactNode, useContext } from 'react';
import { useStore } from '../../store';
import type { StudioActions, StudioRuntime } from '../createStudioRuntime';
import type { StudioState } from './state';

const RuntimeContext = createContext<StudioRuntime | undefined>(undefined);

export const StudioRuntimeProvider = ({ runtime, children }: { runtime: StudioRuntime; children: ReactNode }) => (
  <RuntimeContext value={runtime}>{children}</RuntimeContext>
);

export const useStudioRuntime = (): StudioRuntime => {
  const runtime = useContext(RuntimeContext);
  // The context defaults to undefined, so a missing provider fails here with a clear message.
  if (!runtime) throw new Error('The Studio was read outside of StudioRuntimeProvider.');
  return runtime;
};

/** Renders again only when the selected value has changed. */
export const useStudio = <Selected,>(select: (state: StudioState) => Selected): Selected =>
  useStore(useStudioRuntime().store, select);

/**
 * This does not subscribe to the store, so a component that only acts is not rendered again when
 * the state changes.
 */
export const useStudioActions = (): StudioActions => useStudioRuntime().actions;
