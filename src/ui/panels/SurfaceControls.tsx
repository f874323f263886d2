import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';

const Bar = createContext<Element | null>(null);

/** Gives the content of a window a place in its title bar. */
export const SurfaceBarProvider = Bar.Provider;

/** Puts controls from the content into the title bar above it. */
export const SurfaceControls = ({ children }: { children: ReactNode }) => {
  const bar = useContext(Bar);
  return bar && createPortal(children, bar);
};
