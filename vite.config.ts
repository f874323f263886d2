import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  plugins: [react()],
  // The pages come from this computer: one large file costs less than several small ones.
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { input: ['index.html', 'window.html'] },
  },
  define: { __VARNELO_ENVIRONMENT__: JSON.stringify(process.env.VARNELO_ENV || 'local') },
  // The page stands at the Studio's own origin, behind which the host asks this server.
  server: { host: '127.0.0.1', hmr: { host: 'studio.localhost', clientPort: 80 } },
});
