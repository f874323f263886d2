import { fieldsOf, firstText } from '../../bridge/reading';
import type { LinkState } from '../../shell/index';
import type { ServerClients } from '../api/serverClients';
import type { ServerUrls } from '../config/serverUrls';
import type { HostLog } from '../hostLog/hostLog';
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
  /** `ready` when the system returns links with the Studio's scheme to it. */
  linkState: () => LinkState;
  openExternal: (address: string) => Promise<boolean>;
  tellOpened: (provider: string) => void;
  tellReturned: (provider: string) => void;
  /** Never log a state or a hand-off code. */
  log: Pick<HostLog, 'info' | 'warn'>;
};

type Step = {
  callback: Callback;
  /** The page's name for the provider. */
  provider: string;
  attempt: OAuthAttempt;
  signal: AbortSignal;
  /** Registers the attempt at the service, and returns the address of the consent page. */
  register: () => Promise<string>;
  cannotOpen: string;
};

const originOf = (address: string): string | undefined => (URL.canParse(address) ? new URL(address).origin : undefined);

/** Opens a provider's page in the operator's browser, and waits for the link that comes back. */
export const createBrowserConsent = (given: Given) => {
  const { slot, links, clients, urls, env } = given;
  return {
    env,
    slot,
    callbackBase: urls.redirectCallbackUrl,
    isPackaged: urls.IS_PACKAGED,
    log: given.log,
    tellReturned: given.tellReturned,
    /** True with a local service and the public relay. Neither of them knows the codes that the other has issued. */
    isRelayElsewhere: (): boolean => {
      const own = originOf(urls.serverUrlUser);
      return own === undefined || own !== originOf(urls.oauthRelayServerUrl);
    },
    /** Calls the relay. Throws unless it answers with the given status. */
    askRelay: async (
      path: string,
      body: object,
      { status: wanted, otherwise }: { status: number; otherwise: string },
    ) => {
      const { status, data } = await clients.oauthRelayApiStatus(path, { method: 'POST', body });
      if (status !== wanted) throw new Error(firstText(fieldsOf(data).message) || otherwise);
      return fieldsOf(data);
    },
    /** Returns the one-time code with which the service completes the attempt. */
    consent: async ({ callback, provider, attempt, signal, register, cannotOpen }: Step): Promise<string> => {
      // Checked before the browser opens: the operator should not agree to a sign-in that cannot return.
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
