import { useLayoutEffect } from 'react';
import type { PanelId } from '../layout/panels';

/** The tabs of docked panels, followed by the names of floating ones. */
const tabs = () => [...document.querySelectorAll<HTMLElement>('[data-workspace-tab]')];

const tabAround = (element: Element | null) =>
  element
    ?.closest('.dock__stack, .dock__floating')
    ?.querySelector<HTMLElement>('[data-workspace-tab]:not([aria-selected="false"])');

/** Moves the focus to a panel that a shortcut has just shown, once the dock has drawn it. */
export const focusPanelSoon = (panelId: PanelId): void => {
  globalThis.requestAnimationFrame?.(() =>
    tabs()
      .find(({ dataset }) => dataset.workspaceTab === panelId)
      ?.focus(),
  );
};

/**
 * Keeps the focus on a panel that floats or returns, and moves it to the next one when a panel is hidden. Otherwise it
 * would be lost with the pressed button, and the keyboard would start again at the top of the window.
 */
export const useFocusWithPanel = (): void => {
  // Read during the render, because the element is gone afterwards.
  const tab = tabAround(document.activeElement);
  const panelId = tab?.dataset.workspaceTab;
  const index = tab ? tabs().indexOf(tab) : -1;

  useLayoutEffect(() => {
    if (!panelId || document.activeElement !== document.body) return;
    const left = tabs();
    const next = left.findLast(({ dataset }) => dataset.workspaceTab === panelId) ?? left[index] ?? left.at(-1);
    next?.focus();
  });
};
