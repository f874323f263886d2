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
      // Of a test with random values, these lines also have the seed and the values.
      const why = firstFailure?.message.split('\n').slice(0, 3) ?? [];
      console.log([`  ${test.module.relativeModuleId} > ${test.fullName}`, ...why].join('\n    '));
    }
  },
};
