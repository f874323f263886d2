import type { VarNeloBridge } from '../bridge/mainWindow';

declare global {
  interface Window {
    varnelo?: VarNeloBridge;
    /** The environment that the host follows; empty when the page's own build decides. */
    varneloRuntimeEnvironment?: string;
    /** Where the host serves local media, for this launch only. */
    varneloLocalMediaPath?: string;
  }
}
