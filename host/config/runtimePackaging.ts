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

/** Windows or POSIX rules, depending on the path itself and not on the computer that runs this. */
const styleOf = (path: string) => {
  if (/^([A-Za-z]:[\\/]|\\\\)/.test(path)) return win32;
  return path.startsWith('/') ? posix : undefined;
};
const normalise = (path: string, style: typeof posix): string => {
  if (!style.isAbsolute(path)) return '';
  const normal = style.normalize(path).replace(/[\\/]+$/, '');
  return style === win32 ? normal.toLowerCase() : normal;
};

/** Where a checkout keeps the resources of the shell runtime for development. */
const DEVELOPMENT_RESOURCES = ['node_modules', 'varnelo-shell', 'dist', 'resources'];

type Run = {
  appIsPackaged: boolean;
  appPath: string;
  resourcesPath: string;
  brandedDevelopmentRuntime: string;
  devServerUrl: string;
};

/**
 * During development, the shell may run under the product's own name, and then reports itself as packaged. It counts as
 * unpackaged only if every sign of development is present. In any doubt it counts as packaged.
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
