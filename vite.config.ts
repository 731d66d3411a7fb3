import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { sitePlugin } from './tools/sitePlugin.ts';

export default defineConfig({
  plugins: [react(), sitePlugin()],
  // Workers load as modules, so that a worker can start another one from its own file.
  worker: { format: 'es' },
  build: {
    // As data: addresses, small files would be refused to fetch by the content-security policy.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 600,
    license: { fileName: 'licenses.md' },
    rolldownOptions: {
      checks: { moduleLevelDirective: false },
      onwarn(warning, report) {
        // A screen that should load on first use has become part of the first page.
        if (warning.code === 'INEFFECTIVE_DYNAMIC_IMPORT') throw new Error(warning.message);
        report(warning);
      },
    },
  },
});
