import { defineConfig } from 'vitest/config';

/** Measurements, not tests: they print figures and judge nothing. */
export default defineConfig({
  test: { include: ['test/bench/*.measurement.ts'], testTimeout: 20 * 60_000, disableConsoleIntercept: true },
});
