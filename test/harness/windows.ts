import type { Page } from 'playwright-core';
import type { WindowPlacement } from '../../bridge/app/studioWindows';
import type { DetachableSurface } from '../../src/studio/workspace/layout/surfaces';
import { runtimeOf } from './program';
import { eventually } from './studio';

/** The page of the window that shows this surface. */
export const studioWindow = async (page: Page, surface: DetachableSurface): Promise<Page> => {
  const isIt = (other: Page) => other.url().includes(`window.html?surface=${surface}&`);
  const found = await eventually(() => page.context().pages().find(isIt));
  // The shell answers the page's dialogs.
  found.on('dialog', () => {});
  return found;
};

/** Opens a window as a button of the Studio would. */
export const openStudioWindow = async (
  page: Page,
  surface: DetachableSurface,
  placement?: WindowPlacement,
): Promise<Page> => {
  await (await runtimeOf(page)).evaluate(({ actions }, given) => actions.openStudioWindow(...given), [
    surface,
    placement,
  ] as const);
  return studioWindow(page, surface);
};
