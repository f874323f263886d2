/*
 * Runs the real desktop sign-in flow with a simulated browser. Addresses the flow opens are only
 * recorded, and a test plays the browser's part by passing a link to follow, which feeds the same
 * link receiver the flow uses.
 */
import type { LinkState } from '../../shell/index';
import type { ServerClients } from '../api/serverClients';
import { createBrowserSlot } from '../oauth/browserSlot';
import { createDesktopFlow } from '../oauth/desktopFlow';
import { createReturningLinks } from '../oauth/returningLinks';

/** The operator's browser. A test sees which addresses open, and provides the links that come back. */
export const startTestBrowser = (
  clients: ServerClients,
  { linkState = 'ready', relay = '' }: { linkState?: LinkState; relay?: string } = {},
) => {
  const opened: string[] = [];
  const log: string[] = [];
  const told: string[] = [];
  const links = createReturningLinks({
    scheme: 'varnelo-studio',
    focusMainWindow: () => {},
    warn: (line) => log.push(line),
  });
  const own = clients.userApiBaseUrl();
  // Without a relay, the user server's own address is used. Paths are appended directly, so a
  // given relay must end with a slash.
  const shownAt = relay || own;
  // The push returns the new length, which is at least 1, so this always reports true.
  const write = (_category: string, line: string) => log.push(line) > 0;
  const browser = createDesktopFlow({
    clients,
    links,
    slot: createBrowserSlot(),
    env: {},
    urls: {
      IS_PACKAGED: false,
      serverUrlUser: own,
      oauthRelayServerUrl: shownAt,
      redirectCallbackUrl: `${shownAt}callback`,
      localConsentUrl: `${shownAt}consent/`,
    },
    linkState: () => linkState,
    openExternal: async (address) => {
      opened.push(address);
      return true;
    },
    tellOpened: (provider) => told.push(`opened ${provider}`),
    tellReturned: (provider) => told.push(`returned ${provider}`),
    log: { info: write, warn: write },
  });
  return { browser, opened, log, told, follow: links.receive };
};
