import { posix, win32 } from 'node:path';

const LOOPBACK_HOSTS = ['127.0.0.1', 'localhost', '::1', '[::1]'];

export const isLoopbackDevelopmentServer = (address: string): boolean => {
  try {
    const { protocol, username, password, hostname } = new URL(address);
    return protocol === 'http:' && !username && !password && LOOPBACK_HOSTS.includes(hostname);
  } catch {
    return false;
  }
};

/** The style is the path's own, not that of the computer that runs the check. */
const styleOf = (path: string) => {
  if (/^([A-Za-z]:[\\/]|\\\\)/.test(path)) return win32;
  return path.startsWith('/') ? posix : undefined;
};
const normalise = (path: string, style: typeof posix): string => {
  if (!style.isAbsolute(path)) return '';
  const normal = style.normalize(path).replace(/[\\/]+$/, '');
  return style === win32 ? normal.toLowerCase() : normal;
};

/** Where a checkout keeps the resources of the shell runtime that it develops with. */
const DEVELOPMENT_RESOURCES = ['node_modules', 'varnelo-shell', 'dist', 'resources'];

type Run = {
  appIsPackaged: boolean;
  appPath: string;
  resourcesPath: string;
  brandedDevelopmentRuntime: string;
  devServerUrl: string;
};

/**
 * A development launcher may run the shell under the product's own name, which makes it report itself packaged. Only
 * when every proof of development agrees is such a run unpackaged; every doubt leaves it packaged.
 */
export const isEffectivelyPackaged = (run: Run): boolean => {
  if (!run.appIsPackaged) return false;
  if (run.brandedDevelopmentRuntime !== '1' || !isLoopbackDevelopmentServer(run.devServerUrl)) return true;
  const style = styleOf(run.appPath);
  if (!style || style !== styleOf(run.resourcesPath)) return true;
  const resources = normalise(run.resourcesPath, style);
  const expected = normalise(style.join(run.appPath, ...DEVELOPMENT_RESOURCES), style);
  return !resources || !expected || resources !== expected;
};
