import type { PageTransport } from '../../shell/index';
import type { WindowConfiguration } from './configuration';
import { swallowShortcuts } from './shortcuts';

const TAKEN_OVER = ['varnelo', 'varneloRuntimeEnvironment', 'varneloLocalServers', 'varneloLocalMediaPath'];

/** A window beside the main one has no bridge of its own: it works with the one of the page that has opened it. */
export const install = (_transport: PageTransport, { devToolsAllowed, platform }: WindowConfiguration): void => {
  const studio = window.opener as Record<string, unknown> | null;
  for (const name of TAKEN_OVER) Object.defineProperty(window, name, { value: studio?.[name], enumerable: true });
  if (!devToolsAllowed) swallowShortcuts(platform);
};
