import { defineConfig } from 'vitest/config';

/** A shared machine stands still for a moment now and then. There a scenario gets a second run, which the report names. */
const patience = { testTimeout: 90_000, hookTimeout: 60_000, retry: process.env.CI ? 1 : 0 };

/** What a person does with the started program. Each scenario has a Studio, a profile and a display of its own. */
export default defineConfig({
  test: {
    projects: [
      { test: { ...patience, name: 'together', include: ['test/*.scenario.ts'], maxWorkers: 3 } },
      // Sound and picture are made in real time: beside other browsers these would measure the neighbours.
      {
        test: {
          ...patience,
          name: 'timed',
          include: ['test/timed/*.scenario.ts'],
          maxWorkers: 1,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
