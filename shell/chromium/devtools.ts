/*
 * Matches answers to commands on one pair of streams. `send` stores a promise under a new id and
 * writes the command; `receive` settles it when a message with that id arrives, and passes
 * messages without an id to the event listeners. Once the input closes or either stream fails, the
 * promises still waiting are rejected.
 */
import type { Readable, Writable } from 'node:stream';
import { createSignal, type Listen } from '../signal';

export type DevtoolsEvent = { method: string; params: Record<string, unknown>; sessionId?: string };
export type Devtools = {
  send: <Answer = unknown>(method: string, params?: object, sessionId?: string) => Promise<Answer>;
  onEvent: Listen<[event: DevtoolsEvent]>;
};

type Incoming = DevtoolsEvent & { id?: number; result?: unknown; error?: { message: string } };
type Waiting = { resolve: (result: unknown) => void; reject: (error: Error) => void };

/** The browser's debugging pipe: JSON messages in both directions, each ended by a zero byte. */
export const createDevtools = (output: Writable, input: Readable): Devtools => {
  const waiting = new Map<number, Waiting>();
  const events = createSignal<[DevtoolsEvent]>();
  let lastId = 0;
  // Bytes of a message whose closing zero has not arrived yet.
  let parts: Buffer[] = [];

  const receive = (text: string) => {
    const message = JSON.parse(text) as Incoming;
    if (message.id === undefined) {
      events.emit({ ...message, params: message.params ?? {} });
      return;
    }
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) asked?.reject(new Error(message.error.message));
    else asked?.resolve(message.result);
  };

  input.on('data', (chunk: Buffer) => {
    let start = 0;
    // One chunk may hold several messages or part of one. With `{"a":1}`, a zero and `{"b"`, the
    // zero is at 7, so `start` becomes 8 and the last 4 bytes wait in `parts`.
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end));
      // Joined before decoding, because a chunk may end inside a multi-byte character.
      const text = Buffer.concat(parts).toString();
      parts = [];
      start = end + 1;
      receive(text);
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });

  const close = () => {
    const gone = new Error('The browser has ended.');
    for (const { reject } of waiting.values()) reject(gone);
    // An error is usually followed by `close`, and the second call then finds nothing to reject.
    waiting.clear();
  };
  input.on('close', close);
  // Writing after the browser has ended must not throw: `close` handles it.
  output.on('error', close);
  input.on('error', close);

  return {
    send: <Answer>(method: string, params: object = {}, sessionId?: string) =>
      new Promise<Answer>((resolve, reject) => {
        // After `close` has run, nothing would reject a newly stored promise.
        if (input.destroyed || !output.writable) {
          reject(new Error('The browser has ended.'));
          return;
        }
        const id = ++lastId;
        waiting.set(id, { resolve: resolve as Waiting['resolve'], reject });
        output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      }),
    onEvent: events.listen,
  };
};
