import type { VarNeloBridge } from '../bridge/mainWindow';

declare global {
  /** The environment that the pages were built for. */
  const __VARNELO_ENVIRONMENT__: string;

  interface Window {
    varnelo?: VarNeloBridge;
    /** The host's server environment. Empty if the page's own build decides. */
    varneloRuntimeEnvironment?: string;
    /** The addresses of the servers on this computer, if the host uses them. */
    varneloLocalServers?: { user: string; media: string };
    /** The path under which the host serves local media during this launch. */
    varneloLocalMediaPath?: string;
    /** In a browser, which stores the pictures itself: the address of one of them. */
    varneloPictureAddress?: (filePath: string) => string | undefined;
    __VARNELO_BAKED_ENVIRONMENT__?: string;
  }
}
