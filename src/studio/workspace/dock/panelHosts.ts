import type { PanelId } from '../layout/panels';

/** Moves an element without restarting its content: videos keep playing, web pages stay loaded, and the focus stays. */
const moveInto = (parent: Element, element: Element): void => {
  if (element.isConnected && parent.isConnected && 'moveBefore' in parent) parent.moveBefore(element, null);
  else parent.append(element);
};

/**
 * Holds one element for each panel. The content is rendered into it once, and the element moves to wherever the panel
 * is shown. Otherwise it waits in the dock, hidden.
 */
export const createPanelHosts = () => {
  const waiting = document.createElement('div');
  waiting.hidden = true;
  const hosts = new Map<PanelId, HTMLElement>();

  const hostOf = (panelId: PanelId): HTMLElement => {
    const known = hosts.get(panelId);
    if (known) return known;
    const host = document.createElement('div');
    host.className = 'dock__content scroll';
    waiting.append(host);
    hosts.set(panelId, host);
    return host;
  };
  return {
    waiting,
    hostOf,
    /** Returns a function that hides the panel again. */
    show: (panelId: PanelId, place: Element) => {
      const host = hostOf(panelId);
      moveInto(place, host);
      return () => {
        if (host.parentElement === place) moveInto(waiting, host);
      };
    },
  };
};
export type PanelHosts = ReturnType<typeof createPanelHosts>;
