/**
 * `npm test`: runs every check that must pass before work is merged. Arguments after `--` choose end-to-end scenarios.
 */

import { spawnSync } from 'node:child_process';
import { needPackages, needPrograms, TO_TEST } from './environment.mjs';

needPrograms(TO_TEST);
needPackages();

const PROJECTS = ['node', 'injected', 'page', 'browser', 'tests'];
const steps = [
  ['biome', 'check', '--error-on-warnings'],
  // The first run finds code that nothing but tests uses, the second one finds unused code in the tests.
  ['knip', '--production'],
  ['knip'],
  ...PROJECTS.map((project) => ['tsc', '-p', `tsconfig.${project}.json`]),
  ['vitest', 'run'],
];

/** @param {string[]} command */
const run = ([program = '', ...given]) => {
  const { status } = spawnSync(`node_modules/.bin/${program}`, given, { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
};

for (const step of steps) run(step);
run(['vitest', 'run', '--config', 'vitest.scenarios.config.ts', ...process.argv.slice(2)]);
