import type { EventEmitter } from 'node:events';
import dbus from '@homebridge/dbus-native';

const ANSWER_WITHIN_MS = 5000;

/** The receiver of a call, and its arguments. */
type BusCall = {
  destination: string;
  path: string;
  interface: string;
  member: string;
  /** The types of `body`, in the notation of the protocol. */
  signature?: string;
  body?: unknown[];
};
type BusClient = {
  connection: EventEmitter & { end: () => void };
  signals: EventEmitter;
  mangle: (path: string, name: string, member: string) => string;
  invoke: (call: BusCall, answered: (error: { message?: string } | null, ...answer: unknown[]) => void) => void;
  addMatch: (rule: string, done: () => void) => void;
};
/** The library's types are incomplete. */
const { sessionBus } = dbus as unknown as { sessionBus: (options: { busAddress: string }) => BusClient };

export type SessionBus = {
  /** Resolves with the first value of the answer. */
  call: (call: BusCall) => Promise<unknown>;
  listen: (from: Omit<BusCall, 'signature' | 'body'>, listener: (body: unknown[]) => void) => void;
  isOpen: () => boolean;
  end: () => void;
};

/**
 * Connects to the bus over which the programs of a desktop session communicate. When the connection fails, so does
 * every call.
 */
export const connectToSessionBus = (address = process.env.DBUS_SESSION_BUS_ADDRESS): SessionBus => {
  const folder = process.env.XDG_RUNTIME_DIR ?? `/run/user/${process.getuid?.()}`;
  const client = sessionBus({ busAddress: address || `unix:path=${folder}/bus` });
  const waiting = new Set<(error: Error) => void>();
  let isOpen = true;
  const fail = (error: Error) => {
    isOpen = false;
    for (const reject of [...waiting]) reject(error);
  };
  client.connection.on('error', fail);
  client.connection.on('end', () => fail(new Error('The session bus has ended.')));

  return {
    isOpen: () => isOpen,
    call: async (asked) => {
      let reject: (error: Error) => void = () => {};
      const silence = setTimeout(() => reject(new Error(`${asked.destination} does not answer.`)), ANSWER_WITHIN_MS);
      try {
        return await new Promise((resolve, failed) => {
          reject = failed;
          waiting.add(reject);
          client.invoke(asked, (error, answer) => (error ? failed(new Error(error.message)) : resolve(answer)));
        });
      } finally {
        clearTimeout(silence);
        waiting.delete(reject);
      }
    },
    listen: ({ destination, path, interface: name, member }, listener) => {
      client.signals.on(client.mangle(path, name, member), listener);
      client.addMatch(`type='signal',sender='${destination}',interface='${name}',member='${member}'`, () => {});
    },
    end: () => {
      isOpen = false;
      client.connection.end();
    },
  };
};
