/*
 * Gives a document its calls, one-way messages and event subscriptions over a single WebSocket. A
 * call is stored under a new id until a message with that id settles it, while events go to the
 * listeners of their channel. Frames written before the socket opens are queued, then sent in
 * order. When the socket closes, pending calls are rejected and later ones fail at once.
 */
import { decode, encode } from '../codec';
import type { FromPage, PageTransport, ToPage } from '../messages';

const ROOM_BYTES = 2 ** 21;

type Waiting = { resolve: (value: unknown) => void; reject: (error: Error) => void };

export type PageSocket = PageTransport & { askForWindow: (address: string) => void };

/** One socket to the host for each document. What is sent before it is open waits in order. */
export const connectToHost = (address: string): PageSocket => {
  const socket = new WebSocket(address);
  socket.binaryType = 'arraybuffer';
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let early: (string | Uint8Array<ArrayBuffer>)[] | undefined = [];
  let lastId = 0;
  // The socket copies what it is given. A buffer for each of the monitor's frames made the page pause to collect them.
  const room = new ArrayBuffer(ROOM_BYTES);

  const post = (message: FromPage) => {
    // Queued frames get their own memory. In the shared room, the next message would overwrite one
    // that has not been sent yet.
    if (early) early.push(encode(message));
    else socket.send(encode(message, room));
  };

  const receive = (message: ToPage) => {
    if (message.kind === 'event') {
      // Iterates over a copy, so that listeners added or removed by a listener do not change the
      // current round.
      for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(message.payload);
      return;
    }
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.kind === 'answer') asked?.resolve(message.value);
    else asked?.reject(new Error(message.message));
  };

  socket.addEventListener('open', () => {
    for (const frame of early ?? []) socket.send(frame);
    early = undefined;
  });
  socket.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) =>
    receive(decode(typeof data === 'string' ? data : new Uint8Array(data)) as ToPage),
  );
  socket.addEventListener('close', () => {
    // Without a queue, later messages reach the closed socket, which discards them silently,
    // instead of piling up.
    early = undefined;
    for (const { reject } of waiting.values()) reject(new Error('The Studio has ended.'));
    waiting.clear();
  });

  return {
    call: (channel, payload) =>
      new Promise((resolve, reject) => {
        if (socket.readyState > WebSocket.OPEN) {
          reject(new Error('The Studio has ended.'));
          return;
        }
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        post({ kind: 'call', id, channel, payload });
      }),
    send: (channel, payload) => post({ kind: 'message', channel, payload }),
    listen: (channel, listener) => {
      // A fresh wrapper for each subscription: a Set would merge the same function registered
      // twice, and ending one subscription would end both.
      const own = (payload: unknown) => listener(payload);
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(own));
      return () => {
        all.delete(own);
      };
    },
    askForWindow: (windowAddress) => post({ kind: 'new-window', address: windowAddress }),
  };
};
