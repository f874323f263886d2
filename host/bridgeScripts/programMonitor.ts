/*
 * Gives the monitor's page its one namespace as a frozen, fixed property of `window`, and blocks
 * shortcuts unless developer tools are allowed. If only events could be offered, the property's
 * value is undefined.
 */
import { programMonitorBridge } from '../../bridge/programMonitor';
import type { PageTransport } from '../../shell/index';
import { offerNamespace } from './bridgeObject';
import type { MonitorConfiguration } from './configuration';
import { swallowShortcuts } from './shortcuts';

export const install = (transport: PageTransport, configuration: MonitorConfiguration): void => {
  const offered = offerNamespace(transport, programMonitorBridge.programMonitor, new Set(configuration.channels));
  Object.defineProperty(window, 'programMonitor', { value: Object.freeze(offered) });
  if (!configuration.devToolsAllowed) swallowShortcuts(configuration.platform);
};
