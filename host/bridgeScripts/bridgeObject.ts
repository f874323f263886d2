import { channelOf, type Member, type Namespace } from '../../bridge/declaration';
import type { PageTransport } from '../../shell/index';

type Offered = Record<string, (...given: never[]) => unknown>;

const member = (transport: PageTransport, channel: string, declared: Member): Offered[string] => {
  if (declared.kind === 'event') {
    const { read = (payload: unknown) => [payload] } = declared;
    return (listener: (...heard: unknown[]) => void) =>
      transport.listen(channel, (payload) =>
        listener(...(payload === undefined && !declared.read ? [] : read(payload))),
      );
  }
  const shape = (declared.shape ?? ((request?: unknown) => request)) as (...given: unknown[]) => unknown;
  if (declared.kind === 'call') return (...given: unknown[]) => transport.call(channel, shape(...given));
  return (...given: unknown[]) => {
    transport.send(channel, shape(...given));
    return declared.acknowledged ? Promise.resolve({ ok: true }) : undefined;
  };
};

/**
 * What a page gets of a declared namespace: the members that somebody serves, each bound to its one channel. Events
 * come along with the first served member; without one the page must not believe that the feature is there.
 */
export const offerNamespace = (
  transport: PageTransport,
  { domain, members }: Namespace,
  served: ReadonlySet<string>,
): Offered | undefined => {
  const all = Object.entries(members).map(([name, declared]) => ({
    name,
    declared,
    channel: channelOf(domain, name, declared),
  }));
  if (!all.some(({ declared, channel }) => declared.kind !== 'event' && served.has(channel))) return undefined;
  return Object.fromEntries(
    all
      .filter(({ declared, channel }) => declared.kind === 'event' || served.has(channel))
      .map(({ name, declared, channel }) => [name, member(transport, channel, declared)]),
  );
};
