import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: { include: ['{bridge,shell,host,src,service,scripts}/**/*.test.{ts,tsx}'], environment: 'node' },
});
