import { createHash } from 'node:crypto';

type Run = { isDev: boolean; origin: string; entryAddress: string };

/**
 * Where the main window's page may go by itself: to the Studio's own entry document, and during development anywhere
 * at its own origin, where the development server stands.
 */
export const isMainWindowNavigationAllowed = ({ isDev, origin, entryAddress }: Run, address: string): boolean => {
  try {
    const { origin: asked, pathname, search } = new URL(address);
    return isDev ? asked === origin : `${asked}${pathname}${search}` === entryAddress;
  } catch {
    return false;
  }
};

/** The one inline script that the development server puts into the page, named so that no other one runs. */
export const inlineScriptSource = (document: string): string => {
  const script = document.match(/<script type="module">([\s\S]*?)<\/script>/)?.[1];
  return script === undefined ? '' : `'sha256-${createHash('sha256').update(script).digest('base64')}'`;
};

/** 'self' is the Studio's own origin, which also serves local media and the socket of the bridge. */
export const contentSecurityPolicy = ({
  isDev,
  inlineScript = '',
}: {
  isDev: boolean;
  inlineScript?: string;
}): string =>
  [
    "default-src 'self' data: blob:",
    // WebAssembly may be compiled for the background blur; text is never run as script.
    `script-src 'self' blob: 'wasm-unsafe-eval'${inlineScript && ` ${inlineScript}`}`,
    `style-src 'self'${isDev ? " 'unsafe-inline'" : ''}`,
    // The service of a local run, which keeps the operator's logo.
    "img-src 'self' data: blob: http://127.0.0.1:* https:",
    "font-src 'self' data:",
    "media-src 'self' data: blob: https:",
    "connect-src 'self' blob: http://127.0.0.1:* ws://127.0.0.1:* https: wss:",
    "worker-src 'self' blob:",
    "frame-src 'none'",
    "object-src 'none'",
  ].join('; ');
