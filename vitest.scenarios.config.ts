import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { secondRuns } from './scripts/secondRuns.mjs';

/** A busy computer stands still for a moment now and then: a scenario that fails gets a second run. */
const patience = { testTimeout: 180_000, hookTimeout: 60_000, expect: { poll: { timeout: 15_000 } }, retry: 1 };
/** A Studio that starts, with its service and the test, takes two to three cores. */
const maxWorkers = Math.max(1, Math.min(3, Math.floor(availableParallelism() / 2.5)));

/** What a person does with the started program. Each scenario has a Studio, a profile and a display of its own. */
export default defineConfig({
  test: {
    globalSetup: './scripts/build.mjs',
    reporters: ['default', secondRuns],
    projects: [
      { test: { ...patience, name: 'together', include: ['test/*.scenario.ts'], maxWorkers } },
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
