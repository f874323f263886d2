/**
 * Ends a run with the scenarios that failed at first and then passed, so that nobody overlooks them.
 * @type {import('vitest/node').Reporter}
 */
export const secondRuns = {
  onTestRunEnd: (modules) => {
    const flaky = modules.flatMap((module) =>
      [...module.children.allTests()].filter((test) => test.diagnostic()?.flaky),
    );
    if (flaky.length === 0) return;
    console.log('\nPassed only the second time. Each may be a fault of the Studio; please look into it:');
    for (const test of flaky) {
      const [firstFailure] = test.result().errors ?? [];
      console.log(`  ${test.module.relativeModuleId} > ${test.fullName}\n    ${firstFailure?.message.split('\n')[0]}`);
    }
  },
};
