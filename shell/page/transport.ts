import { decode, encode } from '../codec';
import type { FromPage, PageTransport, ToPage } from '../messages';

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

  const post = (message: FromPage) => {
    const frame = encode(message);
    if (early) early.push(frame);
    else {
      socket.send(frame);
      // The socket has its own copy. Left to the collector, megabytes a second make the page pause for it.
      if (typeof frame !== 'string') frame.buffer.transfer(0);
    }
  };

  const receive = (message: ToPage) => {
    if (message.kind === 'event') {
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
