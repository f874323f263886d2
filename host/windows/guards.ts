import { createHash } from 'node:crypto';

type Run = { isDev: boolean; origin: string; entryAddress: string };

/**
 * Checks where the main window's page may navigate by itself: to the Studio's own entry page, and during development
 * anywhere on its own origin, because the development server is there.
 */
export const isMainWindowNavigationAllowed = ({ isDev, origin, entryAddress }: Run, address: string): boolean => {
  try {
    const { origin: asked, pathname, search } = new URL(address);
    return isDev ? asked === origin : `${asked}${pathname}${search}` === entryAddress;
  } catch {
    return false;
  }
};

/** Identifies the development server's inline script by its hash, so that no other inline script runs. */
export const inlineScriptSource = (document: string): string => {
  const script = document.match(/<script type="module">([\s\S]*?)<\/script>/)?.[1];
  return script === undefined ? '' : `'sha256-${createHash('sha256').update(script).digest('base64')}'`;
};

/** 'self' is the Studio's own origin, which also serves local media and the bridge's socket. */
export const contentSecurityPolicy = ({
  isDev,
  inlineScript = '',
}: {
  isDev: boolean;
  inlineScript?: string;
}): string =>
  [
    "default-src 'self' data: blob:",
    // The background blur needs to compile WebAssembly. Text is never run as a script.
    `script-src 'self' blob: 'wasm-unsafe-eval'${inlineScript && ` ${inlineScript}`}`,
    `style-src 'self'${isDev ? " 'unsafe-inline'" : ''}`,
    // The local service, which stores the operator's logo in a local run.
    "img-src 'self' data: blob: http://127.0.0.1:* https:",
    "font-src 'self' data:",
    "media-src 'self' data: blob: https:",
    "connect-src 'self' blob: http://127.0.0.1:* ws://127.0.0.1:* https: wss:",
    "worker-src 'self' blob:",
    "frame-src 'none'",
    "object-src 'none'",
  ].join('; ');
