import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { assemblyScript } from './scripts/assemblyScript.mjs';

/** The compiler of the kernels takes longer than everything else together. */
const quiet = { checks: { pluginTimings: false } };

export default defineConfig({
  plugins: [react(), assemblyScript()],
  worker: { plugins: () => [assemblyScript()], rolldownOptions: quiet },
  // The pages come from this computer: one large file costs less than several small ones.
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { ...quiet, input: ['index.html', 'window.html'] },
  },
  define: { __VARNELO_ENVIRONMENT__: JSON.stringify(process.env.VARNELO_ENV || 'local') },
  // The page stands at the Studio's own origin, behind which the host asks this server.
  server: { host: '127.0.0.1', hmr: { host: 'studio.localhost', clientPort: 80 } },
});
