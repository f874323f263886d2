import { useLayoutEffect } from 'react';

/** Where the keyboard finds the panels: the tabs of the tree, and after them the names of what floats. */
const tabs = () => [...document.querySelectorAll<HTMLElement>('[data-workspace-tab]')];

const tabAround = (element: Element | null) =>
  element
    ?.closest('.dock__stack, .dock__floating')
    ?.querySelector<HTMLElement>('[data-workspace-tab]:not([aria-selected="false"])');

/**
 * The focus goes along with a panel that floats or returns, and to the next one when its panel is hidden. Without this
 * it is lost with the button that was pressed, and the keyboard begins anew at the top of the window.
 */
export const useFocusWithPanel = (): void => {
  // Read while the change is drawn: afterwards the element has gone.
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
