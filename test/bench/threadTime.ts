import type { Page } from 'playwright-core';

/** Reads the processor time of the page's thread so far, in milliseconds, whatever else the computer does. */
export const watchThreadTime = async (page: Page): Promise<() => Promise<number>> => {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? 0) * 1000;
  };
};
