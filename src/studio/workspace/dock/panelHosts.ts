import type { PanelId } from '../layout/panels';

/** Moves an element without restarting what is inside: pictures go on playing, web pages stay loaded, focus stays. */
const moveInto = (parent: Element, element: Element): void => {
  if (element.isConnected && parent.isConnected && 'moveBefore' in parent) parent.moveBefore(element, null);
  else parent.append(element);
};

/**
 * One element for each panel. The panel's content is drawn into it once, and the element moves to wherever the panel
 * is shown. Between two places it waits inside the dock, out of sight.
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
    /** Gives back what takes the panel out again. */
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
