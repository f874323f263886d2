import type { JSHandle, Page } from 'playwright-core';
import type { StudioRuntime } from '../../src/studio/createStudioRuntime';
import { eventually } from './studio';

type Fiber = { return?: Fiber; memoizedProps?: { runtime?: StudioRuntime } };

/** The running Studio's own object, for what has no control yet. The page publishes it nowhere; React knows it. */
export const runtimeOf = (page: Page): Promise<JSHandle<StudioRuntime>> =>
  page.locator('.app').evaluateHandle((app) => {
    let fiber = Object.entries(app).find(([name]) => name.startsWith('__reactFiber'))?.[1] as Fiber | undefined;
    while (fiber && !fiber.memoizedProps?.runtime) fiber = fiber.return;
    return fiber?.memoizedProps?.runtime as StudioRuntime;
  });

export const take = async (page: Page, transition: 'Cut' | 'Fade' = 'Cut'): Promise<void> => {
  const controls = page.getByRole('toolbar', { name: 'Vero transition controls' });
  await controls.getByRole('radio', { name: transition }).click();
  await controls.getByRole('button', { name: 'Take' }).click();
};

/** Presses "Monitor", and gives the page of the window that opens. */
export const openMonitor = async (page: Page): Promise<Page> => {
  await page.getByRole('button', { name: 'Monitor', exact: true }).click();
  const monitor = await eventually(() =>
    page
      .context()
      .pages()
      .find((other) => other.url().endsWith('/monitor.html')),
  );
  // The shell answers the page's dialogs.
  monitor.on('dialog', () => {});
  return monitor;
};
