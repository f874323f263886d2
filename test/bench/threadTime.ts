import type { Page } from 'playwright-core';

/** Reads the processor time that the page's thread has used so far, in milliseconds. Other load does not matter. */
export const watchThreadTime = async (page: Page): Promise<() => Promise<number>> => {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? 0) * 1000;
  };
};
