/*
 * Joins the handling of invitations and of returning sign-ins. `route` takes a link, keeps an
 * invite code for the main page, and passes other links to the same object that the sign-in flow
 * uses. A code that arrives too early waits until `flush` or the next invitation, so `flush` has
 * to be called once the page has loaded.
 */
import type { LinkState } from '../../shell/index';
import { createBrowserSlot } from '../oauth/browserSlot';
import { createDesktopFlow } from '../oauth/desktopFlow';
import { createReturningLinks } from '../oauth/returningLinks';
import type { Shared } from '../shared';
import { createJoinLinkRouter } from './joinLinkRouter';

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'clients' | 'urls' | 'env' | 'log'> & {
  scheme: string;
  linkState: () => LinkState;
  openExternal: (address: string) => Promise<boolean>;
};

/** Handles links that lead into the Studio: back from a provider's page, or into somebody's production. */
export const createLinks = ({ bridge, mainWindow, log, scheme, ...given }: Given) => {
  const returning = createReturningLinks({
    scheme,
    focusMainWindow: mainWindow.focus,
    warn: (line) => log.warn('oauth', line),
  });
  const browser = createDesktopFlow({
    ...given,
    links: returning,
    slot: createBrowserSlot(),
    log,
    tellOpened: (provider) => mainWindow.push(bridge.eventChannel('auth', 'onExternalBrowserOpened'), { provider }),
    tellReturned: (provider) => mainWindow.push(bridge.eventChannel('auth', 'onExternalBrowserReturned'), { provider }),
  });
  const { route, flush } = createJoinLinkRouter({
    scheme,
    // False keeps the code pending, and true clears it. A page that is still loading may not
    // listen for the event yet, so pushing then could lose the invitation.
    deliver: (code) => {
      const window = mainWindow.current();
      if (!window || window.page.isLoading() || window.page.isGone()) return false;
      mainWindow.push(bridge.eventChannel('production', 'onJoinLink'), code);
      return true;
    },
    handleOther: returning.receive,
  });
  return { browser, route, flush };
};
