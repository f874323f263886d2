import { createContext, useContext } from 'react';
import type { StudioWindowDescriptor, WindowPlacement } from '../../../../bridge/app/studioWindows';
import { useStore } from '../../runtime';
import { useStudioWindows } from './studioWindows';

const WindowId = createContext('');
/** The id of the window that shows the content. */
export const WindowIdProvider = WindowId.Provider;

/** The size that "Fit" gives a window, in page pixels. */
const FITTED = { width: 1080, height: 640 };

export type ThisWindow = {
  /** Undefined until the host has reported the window. */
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
    fit: () => {
      const { devicePixelRatio: scale } = window;
      present({ mode: 'windowed', bounds: { width: FITTED.width * scale, height: FITTED.height * scale } });
    },
    toggleFullScreen: () => present({ mode: isFullScreen ? 'windowed' : 'fullscreen' }),
  };
};
