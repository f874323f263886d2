/**
 * `npm test` runs all static checks, all unit tests, and the scenarios with the tag `main`. `npm test -- --all` runs all
 * scenarios, and must pass before work is merged. Other arguments choose scenarios, as `npm test guests` does.
 */

import { spawn, spawnSync } from 'node:child_process';
import { needPackages, needPrograms, TO_TEST } from './environment.mjs';

needPrograms(TO_TEST);
needPackages();

const PROJECTS = ['node', 'injected', 'page', 'browser', 'tests'];
const CHECKS = [
  ['biome', 'check', '--error-on-warnings'],
  // The first run finds code that nothing but tests uses, the second one finds unused code in the tests.
  ['knip', '--production'],
  ['knip'],
  ...PROJECTS.map((project) => ['tsc', '-p', `tsconfig.${project}.json`]),
  ['node', 'scripts/thirdParty.mjs', '--check'],
];

const pathOf = (program = '') => (program === 'node' ? process.execPath : `node_modules/.bin/${program}`);

/** Resolves to whether the check has passed. What it says is printed at once, so that two of them do not mix.
 * @param {string[]} command @returns {Promise<boolean>} */
const check = ([program, ...given]) =>
  new Promise((resolve) => {
    const child = spawn(pathOf(program), given, { stdio: ['ignore', 'pipe', 'pipe'] });
    let output = '';
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (part) => {
        output += part;
      });
    child.on('close', (status) => {
      process.stdout.write(output);
      if (status !== 0) console.error(`Failed: ${[program, ...given].join(' ')}`);
      resolve(status === 0);
    });
  });

/** @param {string[]} given */
const runTests = (...given) => {
  const { status } = spawnSync(pathOf('vitest'), ['run', ...given], { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
};

const isShort = process.argv.length === 2;
const chosen = process.argv.slice(2).filter((word) => word !== '--all');

const passed = await Promise.all(CHECKS.map(check));
if (passed.includes(false)) process.exit(1);
runTests();
runTests('--config', 'vitest.scenarios.config.ts', ...(isShort ? ['--tags-filter=main'] : chosen));
if (isShort) console.log('\nThese were the main scenarios. `npm test -- --all` runs all of them.');
