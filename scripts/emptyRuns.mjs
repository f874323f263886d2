/**
 * A run in which every test was skipped fails: its filter probably has a typo.
 * @type {import('vitest/node').Reporter}
 */
export const emptyRuns = {
  onTestRunEnd: (modules) => {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    if (tests.length === 0 || tests.some((test) => test.result().state !== 'skipped')) return;
    console.error('\nNo test has run. Nothing matches, or this computer lacks what the chosen tests need.');
    process.exitCode = 1;
  },
};
