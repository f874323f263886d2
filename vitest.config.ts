import { defineConfig } from 'vitest/config';
import { assemblyScript } from './scripts/assemblyScript.mjs';

export default defineConfig({
  plugins: [assemblyScript()],
  test: {
    include: ['{bridge,shell,host,browser,src,service,scripts}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // Some start FFmpeg, a browser or a server, and a busy computer takes its time.
    testTimeout: 60_000,
  },
});
