import { test as onOneDisplay } from './enter';
import { startTwoDisplays, type TwoDisplays } from './twoDisplays';

/** Like the `test` of `enter.ts`, but `computer` has two displays. */
export const test = onOneDisplay.extend<{ display: TwoDisplays }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner wants to see what a fixture uses
  display: async ({}, use) => {
    await use(await startTwoDisplays());
  },
});
