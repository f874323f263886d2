import { fieldsOf, firstText } from '../../bridge/reading';
import type { LinkState } from '../../shell/index';
import type { ServerClients } from '../api/serverClients';
import type { ServerUrls } from '../config/URL';
import type { ProductionLog } from '../logging/productionLog';
import type { OAuthAttempt } from './attempt';
import type { BrowserSlot } from './browserSlot';
import type { Callback, ReturningLinks } from './returningLinks';

const NO_WAY_BACK = {
  failed: 'VarNelo Studio could not register its secure sign-in callback. Restart the app and try again.',
  blocked:
    'Your browser cannot return to Studio, because your home folder has a space or special character in its path. Start Studio from a desktop session and try again.',
};

type Given = {
  slot: BrowserSlot;
  links: ReturningLinks;
  clients: Pick<ServerClients, 'oauthRelayApiStatus'>;
  urls: Pick<
    ServerUrls,
    'IS_PACKAGED' | 'redirectCallbackUrl' | 'localConsentUrl' | 'serverUrlUser' | 'oauthRelayServerUrl'
  >;
  env: NodeJS.ProcessEnv;
  /** Whether links of the Studio's own scheme come back to it. */
  linkState: () => LinkState;
  openExternal: (address: string) => Promise<boolean>;
  tellOpened: (provider: string) => void;
  tellReturned: (provider: string) => void;
  /** Never gets a state or a hand-off. */
  log: Pick<ProductionLog, 'info' | 'warn'>;
};

type Step = {
  callback: Callback;
  /** As the page knows it. */
  provider: string;
  attempt: OAuthAttempt;
  signal: AbortSignal;
  /** Tells the service of the attempt. Gives the page on which the operator agrees. */
  register: () => Promise<string>;
  cannotOpen: string;
};

const originOf = (address: string): string | undefined => (URL.canParse(address) ? new URL(address).origin : undefined);

/** Sends the operator to a provider's page in their own browser, and waits for what comes back from there. */
export const createBrowserConsent = (given: Given) => {
  const { slot, links, clients, urls, env } = given;
  return {
    env,
    slot,
    callbackBase: urls.redirectCallbackUrl,
    isPackaged: urls.IS_PACKAGED,
    log: given.log,
    tellReturned: given.tellReturned,
    /** A local service beside the public relay: what one of them hands out is unknown to the other. */
    isRelayElsewhere: (): boolean => {
      const own = originOf(urls.serverUrlUser);
      return own === undefined || own !== originOf(urls.oauthRelayServerUrl);
    },
    /** A call to the relay that must succeed with this status. */
    askRelay: async (
      path: string,
      body: object,
      { status: wanted, otherwise }: { status: number; otherwise: string },
    ) => {
      const { status, data } = await clients.oauthRelayApiStatus(path, { method: 'POST', body });
      if (status !== wanted) throw new Error(firstText(fieldsOf(data).message) || otherwise);
      return fieldsOf(data);
    },
    /** Gives the one-time hand-off with which the service lets the attempt be finished. */
    consent: async ({ callback, provider, attempt, signal, register, cannotOpen }: Step): Promise<string> => {
      // Before the browser opens: nobody should agree to something that cannot come back.
      const scheme = given.linkState();
      if (scheme !== 'ready') throw new Error(NO_WAY_BACK[scheme]);
      const step = new AbortController();
      const arrived = links.wait(callback, attempt.state, AbortSignal.any([signal, step.signal]));
      arrived.catch(() => {});
      try {
        const address = await register();
        signal.throwIfAborted();
        const shown = urls.localConsentUrl ? address.replace(/^https:\/\//, urls.localConsentUrl) : address;
        if (!(await given.openExternal(shown))) throw new Error(cannotOpen);
        signal.throwIfAborted();
        given.tellOpened(provider);
        return await arrived;
      } finally {
        step.abort();
      }
    },
  };
};
export type BrowserConsent = ReturnType<typeof createBrowserConsent>;
