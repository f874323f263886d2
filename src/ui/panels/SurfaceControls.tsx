import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';

const Bar = createContext<Element | null>(null);

/** Names the place in a title bar into which the content below it may put controls. */
export const SurfaceBarProvider = Bar.Provider;

/** For the content of a float or a window: these controls stand in the title bar above it. */
export const SurfaceControls = ({ children }: { children: ReactNode }) => {
  const bar = useContext(Bar);
  return bar && createPortal(children, bar);
};
