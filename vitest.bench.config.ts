import { defineConfig } from 'vitest/config';
import { assemblyScript } from './scripts/assemblyScript.mjs';

/** Measurements, not tests: they print figures and judge nothing. */
export default defineConfig({
  plugins: [assemblyScript()],
  test: {
    include: ['test/bench/*.measurement.ts'],
    // Two at once would measure each other.
    fileParallelism: false,
    testTimeout: 20 * 60_000,
    disableConsoleIntercept: true,
  },
});
