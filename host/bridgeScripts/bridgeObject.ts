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
 * Builds the object for a declared namespace. It has the members that a handler serves, each bound to its own channel.
 * Events are included as soon as one other member is served. Otherwise the whole namespace is missing, so that the page
 * knows that the feature does not exist.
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
