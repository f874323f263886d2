import { createContext, useContext } from 'react';
import type { StudioWindowDescriptor, WindowPlacement } from '../../../../bridge/app/studioWindows';
import { useStore } from '../../runtime';
import { useStudioWindows } from './studioWindows';

const WindowId = createContext('');
/** Names the window in which the content is shown. */
export const WindowIdProvider = WindowId.Provider;

/** What "Fit" makes of a window. */
const FITTED = { width: 1080, height: 640 };

export type ThisWindow = {
  /** Nothing in the first moment, before the host has reported it. */
  descriptor: StudioWindowDescriptor | undefined;
  isFullScreen: boolean;
  fit: () => void;
  toggleFullScreen: () => void;
};

export const useThisWindow = (): ThisWindow => {
  const windowId = useContext(WindowId);
  const { registry } = useStudioWindows();
  const descriptor = useStore(registry, ({ windows }) => windows.find((known) => known.windowId === windowId));
  const isFullScreen = descriptor?.mode === 'fullscreen';
  const present = (placement: WindowPlacement) =>
    void window.varnelo?.windows?.setPresentation?.({ windowId, ...placement });
  return {
    descriptor,
    isFullScreen,
    fit: () => present({ mode: 'windowed', bounds: FITTED }),
    toggleFullScreen: () => present({ mode: isFullScreen ? 'windowed' : 'fullscreen' }),
  };
};
