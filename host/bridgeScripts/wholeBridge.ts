import { mainWindowBridge } from '../../bridge/mainWindow';
import type { PageTransport } from '../../shell/index';
import { offerNamespace } from './bridgeObject';

const freeze = <Value extends object>(value: Value): Value => {
  for (const inner of Object.values(value)) if (typeof inner === 'object' && inner !== null) freeze(inner);
  return Object.freeze(value);
};

/** Gives the page a value that it cannot change. */
export const expose = (name: string, value: unknown): void => {
  const fixed = typeof value === 'object' && value !== null ? freeze(value) : value;
  Object.defineProperty(window, name, { value: fixed, enumerable: true, writable: false, configurable: false });
};

/** Builds the bridge from all members that a handler serves. The page finds the sign-in to Telegram inside `platforms`. */
export const offerBridge = (transport: PageTransport, channels: readonly string[], runtime: object) => {
  const served = new Set(channels);
  const { telegram, ...spaces } = mainWindowBridge;
  const offered: Record<string, Record<string, unknown>> = { runtime: { ...runtime } };
  for (const [name, declared] of Object.entries(spaces)) {
    const namespace = offerNamespace(transport, declared, served);
    if (namespace) offered[name] = namespace;
  }
  const telegramSignIn = offerNamespace(transport, telegram, served);
  if (offered.platforms && telegramSignIn) offered.platforms.telegram = telegramSignIn;
  return offered;
};
