/*
 * Sets up the main window's page: it builds the bridge from the served channels, connects the
 * invite links and puts the results on `window` as fixed values. The transport is listened to for
 * links at once, and the queue keeps a code until the page subscribes.
 */
import { desktopRuntime } from '../../bridge/mainWindow';
import type { PageTransport } from '../../shell/index';
import type { MainWindowConfiguration } from './configuration';
import { createJoinLinkQueue, keptByWindow } from './joinLinks';
import { swallowShortcuts } from './shortcuts';
import { expose, offerBridge } from './wholeBridge';

export const install = (transport: PageTransport, configuration: MainWindowConfiguration): void => {
  const { hasGuests } = configuration;
  const guests = { remoteContributionInvites: hasGuests, remoteContributionJoin: hasGuests };
  // Copied rather than changed in place, since `desktopRuntime` is shared by its importers and
  // `expose` freezes what it gets.
  const runtime = { ...desktopRuntime, capabilities: { ...desktopRuntime.capabilities, ...guests } };
  const offered = offerBridge(transport, configuration.channels, runtime);

  const joinLinks = createJoinLinkQueue(keptByWindow);
  transport.listen('production:join-link', joinLinks.deliver);
  // Must come before `expose`, which freezes the namespaces too. After that the member could not
  // be replaced.
  if (offered.production) offered.production.onJoinLink = joinLinks.subscribe;

  expose('varnelo', offered);
  expose(
    'varneloRuntimeEnvironment',
    ['development', 'production'].includes(configuration.environment) ? configuration.environment : '',
  );
  if (configuration.localServers) expose('varneloLocalServers', configuration.localServers);
  expose('varneloLocalMediaPath', configuration.localMediaPath);
  if (!configuration.devToolsAllowed) swallowShortcuts(configuration.platform);
};
