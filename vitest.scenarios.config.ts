import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { emptyRuns } from './scripts/emptyRuns.mjs';
import { secondRuns } from './scripts/secondRuns.mjs';
import { hasCoresForTwo } from './test/harness/cores.ts';
import { hasBothServers } from './test/harness/soundDaemons.ts';

/** A busy computer stands still for a moment now and then: a scenario that fails gets a second run. */
const patience = { testTimeout: 180_000, hookTimeout: 60_000, expect: { poll: { timeout: 15_000 } }, retry: 1 };
/** A Studio that starts, with its service and the test, takes two to three cores. */
const maxWorkers = Math.max(1, Math.min(3, Math.floor(availableParallelism() / 2.5)));
/** It makes a broadcast, a recording and clips at the same time. */
const NEEDS_ALL_CORES = 'test/timed/recording.scenario.ts';

/** Where both sound servers are installed, these scenarios run a second time, beside PipeWire. */
const besidePipeWire = [
  {
    test: {
      ...patience,
      name: 'together-pipewire',
      include: ['test/{sound,lostSound}.scenario.ts'],
      env: { VARNELO_SOUND_SERVER: 'PipeWire' },
      isolate: false,
      maxWorkers,
    },
  },
  {
    test: {
      ...patience,
      name: 'timed-pipewire',
      include: ['test/timed/{echo,goVero}.scenario.ts'],
      env: { VARNELO_SOUND_SERVER: 'PipeWire' },
      maxWorkers: hasCoresForTwo ? 2 : 1,
      setupFiles: ['test/harness/ownCores.ts'],
      sequence: { groupOrder: 1 },
    },
  },
];

/** What a person does with the started program. */
export default defineConfig({
  test: {
    globalSetup: './scripts/build.mjs',
    reporters: ['default', secondRuns, emptyRuns],
    tags: [{ name: 'main', description: 'The most important scenarios. `npm test` runs only these.' }],
    projects: [
      {
        // The Studios of `enter` outlive a test file.
        test: { ...patience, name: 'together', include: ['test/*.scenario.ts'], isolate: false, maxWorkers },
      },
      // Sound and picture are made in real time: beside many browsers these would measure the neighbours.
      {
        test: {
          ...patience,
          name: 'timed',
          include: ['test/timed/*.scenario.ts'],
          exclude: [NEEDS_ALL_CORES],
          maxWorkers: hasCoresForTwo ? 2 : 1,
          setupFiles: ['test/harness/ownCores.ts'],
          sequence: { groupOrder: 1 },
        },
      },
      {
        test: {
          ...patience,
          name: 'alone',
          include: [NEEDS_ALL_CORES],
          maxWorkers: 1,
          sequence: { groupOrder: 2 },
        },
      },
      ...(hasBothServers ? besidePipeWire : []),
    ],
  },
});
