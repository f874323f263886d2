/*
 * Counts the documents, workers and megabytes of script heap that a page keeps after forced
 * collections.
 */
import type { Page } from 'playwright-core';

/** The memory that is still held when all garbage has been collected. */
export const whatIsHeld = async (page: Page) => {
  const session = await page.context().newCDPSession(page);
  for (let time = 0; time < 3; time += 1) await session.send('HeapProfiler.collectGarbage');
  await session.send('Performance.enable');
  const { metrics } = await session.send('Performance.getMetrics');
  // A metric that the browser does not report becomes NaN, which cannot be mistaken for zero.
  const metric = (name: string) => metrics.find((each) => each.name === name)?.value ?? Number.NaN;
  await session.detach();
  return { documents: metric('Documents'), heap: metric('JSHeapUsedSize') / 1e6, workers: page.workers().length };
};
