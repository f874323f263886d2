import { createReadStream, statSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import type { PageHandler } from '../../shell/index';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/** Serves the built pages, with the Studio's content policy. */
export const createPageFilesHandler = (pageFolder: string, contentSecurityPolicy: string): PageHandler => {
  const root = resolve(pageFolder);
  return ({ path }) => {
    let file: string;
    try {
      file = resolve(join(root, decodeURIComponent(path === '/' ? 'index.html' : path)));
      if (!file.startsWith(root + sep) || !statSync(file).isFile()) throw new Error('no page file');
    } catch {
      return { status: 404, body: 'Not found' };
    }
    return {
      status: 200,
      headers: {
        'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream',
        'Content-Security-Policy': contentSecurityPolicy,
        // The name of a built asset changes with its content. All other files can change without a new name.
        'Cache-Control': path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      },
      body: createReadStream(file),
    };
  };
};
