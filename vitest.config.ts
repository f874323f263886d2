import { defineConfig } from 'vitest/config';
import { assemblyScript } from './scripts/assemblyScript.mjs';

export default defineConfig({
  plugins: [assemblyScript()],
  test: {
    include: ['{bridge,shell,host,browser,src,service,scripts}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // Some wait up to 10 seconds for a real server or browser, and say more than a limit when it does not come.
    testTimeout: 20_000,
  },
});
