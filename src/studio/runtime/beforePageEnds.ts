import type { VarNeloBridge } from '../../../bridge/mainWindow';

type Given = { page: EventTarget; host: VarNeloBridge['pageStorage']; save: () => void };

/**
 * Saves when the page ends. Before a quit the host asks for it, because messages of a page that is being closed may get
 * lost. Returns a function that stops this.
 */
export const beforePageEnds = ({ page, host, save }: Given): (() => void) => {
  page.addEventListener('pagehide', save);
  const stopAwaitingQuit = host?.onQuit?.(save);
  return () => {
    page.removeEventListener('pagehide', save);
    stopAwaitingQuit?.();
  };
};
