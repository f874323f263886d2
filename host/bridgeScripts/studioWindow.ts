/*
 * Lets a further window use the bridge of the page that opened it, and blocks shortcuts unless
 * developer tools are allowed.
 */
import type { PageTransport } from '../../shell/index';
import type { WindowConfiguration } from './configuration';
import { takeOverBridge } from './openersBridge';
import { swallowShortcuts } from './shortcuts';

export const install = (_transport: PageTransport, { devToolsAllowed, platform }: WindowConfiguration): void => {
  takeOverBridge();
  if (!devToolsAllowed) swallowShortcuts(platform);
};
