import { defineConfig } from 'vitest/config';
import { assemblyScript } from './scripts/assemblyScript.mjs';
import { secondRuns } from './scripts/secondRuns.mjs';

export default defineConfig({
  plugins: [assemblyScript()],
  test: {
    include: ['{bridge,shell,host,browser,src,service,scripts}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // Some start FFmpeg, a browser or a server, and a busy computer takes its time.
    testTimeout: 60_000,
    // A busy computer can also stand still for a moment, just when a test waits for a timeout.
    retry: 1,
    reporters: ['default', secondRuns],
  },
});
