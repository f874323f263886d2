import type { HostLog } from '../hostLog/hostLog';
import type { BrowserSlot } from './browserSlot';
import type { ProviderKey } from './providers';

export type SignInProvider = 'google' | 'facebook' | 'apple';
/** The hand-off code works only once, and only together with the verifier. */
export type Agreement = { handoff: string; verifier: string };

export type ConnectionStep = {
  provider: ProviderKey;
  /** The page's name for the platform. */
  key: string;
  token: string;
  /** The existing connection, when this step only adds permissions to it. */
  baseConnectionId: string;
  signal: AbortSignal;
};

/** Takes the operator to a provider's page and back. The Studio in a browser has its own implementation. */
export type ProviderFlow = {
  slot: BrowserSlot;
  env: NodeJS.ProcessEnv;
  isPackaged: boolean;
  log: Pick<HostLog, 'info' | 'warn'>;
  agreeToSignIn: (provider: SignInProvider, signal: AbortSignal) => Promise<Agreement>;
  /** Returns the proof that the service needs to create the connection. */
  agreeToConnect: (step: ConnectionStep) => Promise<{ oauthVerifier: string; redirectUri: string }>;
};
