import type { VarNeloBridge } from '../bridge/mainWindow';

declare global {
  /** The environment that the pages were built for. */
  const __VARNELO_ENVIRONMENT__: string;

  interface Window {
    varnelo?: VarNeloBridge;
    /** The environment that the host follows; empty when the page's own build decides. */
    varneloRuntimeEnvironment?: string;
    /** Where the servers on this computer listen, when the host uses them. */
    varneloLocalServers?: { user: string; media: string };
    /** Where the host serves local media, for this launch only. */
    varneloLocalMediaPath?: string;
    /** Where a browser that keeps the pictures itself holds one of them. */
    varneloPictureAddress?: (filePath: string) => string | undefined;
    __VARNELO_BAKED_ENVIRONMENT__?: string;
  }
}
