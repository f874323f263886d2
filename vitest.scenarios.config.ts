import { defineConfig } from 'vitest/config';

/** What a person does with the started program. Each scenario has a Studio, a profile and a display of its own. */
export default defineConfig({
  test: { include: ['test/**/*.scenario.ts'], testTimeout: 60_000, hookTimeout: 60_000, maxWorkers: 4 },
});
