import { defineConfig } from 'vitest/config';
import { assemblyScript } from './scripts/assemblyScript.mjs';

export default defineConfig({
  plugins: [assemblyScript()],
  test: { include: ['{bridge,shell,host,browser,src,service,scripts}/**/*.test.{ts,tsx}'], environment: 'node' },
});
