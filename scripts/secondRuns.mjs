/**
 * Lists the tests that passed only on their second run, so that nobody overlooks them.
 * @type {import('vitest/node').Reporter}
 */
export const secondRuns = {
  onTestRunEnd: (modules) => {
    const flaky = modules.flatMap((module) =>
      [...module.children.allTests()].filter((test) => test.diagnostic()?.flaky),
    );
    if (flaky.length === 0) return;
    console.log('\nPassed only on the second run. Each may be a fault of Studio; please look into it:');
    for (const test of flaky) {
      const [firstFailure] = test.result().errors ?? [];
      console.log(`  ${test.module.relativeModuleId} > ${test.fullName}\n    ${firstFailure?.message.split('\n')[0]}`);
    }
  },
};
