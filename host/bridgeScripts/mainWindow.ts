import { desktopRuntime, mainWindowBridge } from '../../bridge/mainWindow';
import type { PageTransport } from '../../shell/index';
import { offerNamespace } from './bridgeObject';
import type { MainWindowConfiguration } from './configuration';
import { createJoinLinkQueue } from './joinLinks';
import { swallowShortcuts } from './shortcuts';

const freeze = <Value extends object>(value: Value): Value => {
  for (const inner of Object.values(value)) if (typeof inner === 'object' && inner !== null) freeze(inner);
  return Object.freeze(value);
};
const expose = (name: string, value: unknown) =>
  Object.defineProperty(window, name, { value, enumerable: true, writable: false, configurable: false });

export const install = (transport: PageTransport, configuration: MainWindowConfiguration): void => {
  const served = new Set(configuration.channels);
  const { telegram, ...spaces } = mainWindowBridge;
  const { hasGuests } = configuration;
  const guests = { remoteContributionInvites: hasGuests, remoteContributionJoin: hasGuests };
  const runtime = { ...desktopRuntime, capabilities: { ...desktopRuntime.capabilities, ...guests } };
  const offered: Record<string, Record<string, unknown>> = { runtime };
  for (const [name, declared] of Object.entries(spaces)) {
    const namespace = offerNamespace(transport, declared, served);
    if (namespace) offered[name] = namespace;
  }
  const telegramSignIn = offerNamespace(transport, telegram, served);
  if (offered.platforms && telegramSignIn) offered.platforms.telegram = telegramSignIn;

  const joinLinks = createJoinLinkQueue();
  transport.listen('production:join-link', joinLinks.deliver);
  if (offered.production) offered.production.onJoinLink = joinLinks.subscribe;

  expose('varnelo', freeze(offered));
  expose(
    'varneloRuntimeEnvironment',
    ['development', 'production'].includes(configuration.environment) ? configuration.environment : '',
  );
  if (configuration.localServers) expose('varneloLocalServers', freeze(configuration.localServers));
  expose('varneloLocalMediaPath', configuration.localMediaPath);
  if (!configuration.devToolsAllowed) swallowShortcuts(configuration.platform);
};
