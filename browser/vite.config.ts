/*
 * Builds the browser edition from the shared page configuration, with its own root, output folder
 * and two entry pages, and stops at imports of Node modules.
 */
import { join } from 'node:path';
import { defineConfig, type Plugin } from 'vite';
import pages from '../vite.config.ts';

/** The host's modules that are used here must run in a page, too. */
const refuseNode: Plugin = {
  name: 'refuse-node',
  enforce: 'pre',
  // Returns nothing for other ids, which leaves them to the next resolver.
  resolveId(id, importer) {
    if (id.startsWith('node:')) this.error(`${importer} needs ${id}, which no browser has.`);
  },
};

const folder = import.meta.dirname;

export default defineConfig({
  ...pages,
  root: folder,
  publicDir: join(folder, '..', 'public'),
  plugins: [refuseNode, ...(pages.plugins ?? [])],
  build: {
    ...pages.build,
    outDir: join(folder, '..', 'build', 'browser'),
    rolldownOptions: {
      ...pages.build?.rolldownOptions,
      input: ['index.html', 'window.html'].map((page) => join(folder, page)),
    },
  },
});
