import type { ProductionLog } from '../logging/productionLog';
import type { BrowserSlot } from './browserSlot';
import type { ProviderKey } from './providers';

export type SignInProvider = 'google' | 'facebook' | 'apple';
/** A hand-off works once, and only for whoever has the verifier. */
export type Agreement = { handoff: string; verifier: string };

export type ConnectionStep = {
  provider: ProviderKey;
  /** As the page knows the platform. */
  key: string;
  token: string;
  /** The connection that this step only widens. */
  baseConnectionId: string;
  signal: AbortSignal;
};

/** Leads the operator to a provider's page and back. A browser has another way than the desktop. */
export type ProviderRoad = {
  slot: BrowserSlot;
  env: NodeJS.ProcessEnv;
  isPackaged: boolean;
  log: Pick<ProductionLog, 'info' | 'warn'>;
  agreeToSignIn: (provider: SignInProvider, signal: AbortSignal) => Promise<Agreement>;
  /** Gives what the service wants to see before it makes the connection. */
  agreeToConnect: (step: ConnectionStep) => Promise<{ oauthVerifier: string; redirectUri: string }>;
};
