/*
 * Connects the channels of a declared bridge to the functions that serve them. Registration turns
 * a space and a name into a channel and stores the handler in one of two maps: calls give a result
 * back, messages do not. Incoming traffic is then looked up by its channel alone, while the types
 * tie each handler to its declaration at compile time.
 */
import { type Call, channelOf, type Message, type Namespace } from '../../bridge/declaration';
import type { Page } from '../../shell/index';

type Spaces = Record<string, Namespace>;
type Members<Table extends Spaces, Space extends keyof Table> = Table[Space]['members'];
/**
 * Maps each member to its own name if its kind fits and to `never` otherwise; the lookup by all
 * keys then leaves a union of the fitting names. With a call "load" and an event "changed", the
 * kind "call" gives "load".
 */
type Named<Table extends Spaces, Space extends keyof Table, Kind extends string> = {
  [Name in keyof Members<Table, Space>]: Members<Table, Space>[Name] extends { kind: Kind } ? Name : never;
}[keyof Members<Table, Space>] &
  string;

type RequestOf<Declared> =
  Declared extends Call<never[], infer Request, unknown>
    ? Request
    : Declared extends Message<never[], infer Request, unknown>
      ? Request
      : never;
type AnswerOf<Declared> = Declared extends Call<never[], unknown, infer Answer> ? Answer : never;

/**
 * A parameter of type `never` lets one map hold handlers with different request types.
 */
type Handler = (request: never, sender: Page) => unknown;

/**
 * Registers the handlers for a page's calls. Only declared members can be handled, with the types that both sides
 * share.
 */
export type BridgeHandlers<Table extends Spaces> = {
  answer: <Space extends keyof Table & string, Name extends Named<Table, Space, 'call'>>(
    space: Space,
    name: Name,
    handler: (
      request: RequestOf<Members<Table, Space>[Name]>,
      sender: Page,
    ) => AnswerOf<Members<Table, Space>[Name]> | Promise<AnswerOf<Members<Table, Space>[Name]>>,
  ) => void;
  receive: <Space extends keyof Table & string, Name extends Named<Table, Space, 'message'>>(
    space: Space,
    name: Name,
    handler: (request: RequestOf<Members<Table, Space>[Name]>, sender: Page) => void,
  ) => void;
  /** The channel on which an event is pushed. */
  eventChannel: <Space extends keyof Table & string>(space: Space, name: Named<Table, Space, 'event'>) => string;
  channels: () => string[];
  call: (channel: string, payload: unknown, sender: Page) => unknown;
  message: (channel: string, payload: unknown, sender: Page) => void;
};

/**
 * `const` keeps the literal names and kinds of the table, from which `Named` selects.
 */
export const createBridgeHandlers = <const Table extends Spaces>(table: Table): BridgeHandlers<Table> => {
  const calls = new Map<string, Handler>();
  const messages = new Map<string, Handler>();

  // An unknown space gets an empty member list, so it ends in the same error as an unknown name.
  // The channel is built from the domain, which may differ from the key of the space.
  const channel = (space: string, name: string): string => {
    const { domain, members } = table[space] ?? { domain: space, members: {} };
    const declared = members[name];
    if (!declared) throw new Error(`The bridge declares no ${space}.${name}.`);
    return channelOf(domain, name, declared);
  };
  // A second handler would silently replace the first, so it is refused.
  const register = (kind: Map<string, Handler>, name: string, handler: Handler) => {
    if (kind.has(name)) throw new Error(`Two handlers for ${name}.`);
    kind.set(name, handler);
  };
  // A missing payload counts as an empty record.
  const given = (payload: unknown) => (payload === undefined ? {} : payload) as never;

  return {
    answer: (space, name, handler) => register(calls, channel(space, name), handler),
    receive: (space, name, handler) => register(messages, channel(space, name), handler),
    eventChannel: channel,
    channels: () => [...calls.keys(), ...messages.keys()],
    call: (asked, payload, sender) => {
      const handler = calls.get(asked);
      if (!handler) throw new Error(`No handler for ${asked}.`);
      // A promise is passed on without waiting for it. A null payload stays null, since only
      // undefined is replaced.
      return handler(given(payload), sender);
    },
    // A message without a handler is ignored, whereas such a call throws, because its sender
    // expects an answer.
    message: (asked, payload, sender) => {
      messages.get(asked)?.(given(payload), sender);
    },
  };
};
