import { decode, encode } from '../pages/codec';
import type { FromPage, PageTransport, ToPage } from '../pages/messages';

const ROOM_BYTES = 2 ** 21;
const RETRY_AFTER_MS = 200;
/** A new network process starts within a second. After this time, waiting calls fail instead of waiting forever. */
const PATIENCE_MS = 10_000;

const LOST = 'The connection to Studio was lost.';

type Waiting = { resolve: (value: unknown) => void; reject: (error: Error) => void };

export type PageSocket = PageTransport & { askForWindow: (address: string) => void };

/**
 * Connects one document to the host. The browser's network process can end while the page lives on, so a lost socket is
 * opened again. New messages wait in order; calls that were under way fail.
 */
export const connectToHost = (address: string): PageSocket => {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let socket: WebSocket;
  let unsent: (string | Uint8Array<ArrayBuffer>)[] | undefined = [];
  let lostAt = performance.now();
  let lastId = 0;
  // The socket copies its data, so this buffer can be reused. A new buffer for each monitor frame caused pauses for
  // garbage collection.
  const room = new ArrayBuffer(ROOM_BYTES);

  const post = (message: FromPage) => {
    const written = encode(message, unsent ? undefined : room);
    if (written instanceof Blob) upload(written, message);
    else if (unsent) unsent.push(written);
    else socket.send(written);
  };

  const receive = (message: ToPage) => {
    if (message.kind === 'catch-up') {
      post({ kind: 'caught-up' });
      return;
    }
    if (message.kind === 'event') {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(message.payload);
      return;
    }
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.kind === 'answer') asked?.resolve(message.value);
    else asked?.reject(new Error(message.message));
  };

  /** Lets the browser read the files itself. On the page's thread, 20 MB of them would block everything. */
  const upload = async (written: Blob, message: FromPage) => {
    const sent = fetch(address.replace('ws', 'http'), { method: 'POST', body: written });
    const isHeard = await sent.then(({ ok }) => ok).catch(() => false);
    if (!isHeard && 'id' in message) receive({ kind: 'refusal', id: message.id, message: LOST });
  };

  const giveUp = () => {
    unsent = [];
    const lost = [...waiting.values()];
    waiting.clear();
    for (const { reject } of lost) reject(new Error(LOST));
  };

  const connect = () => {
    socket = new WebSocket(address);
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('open', () => {
      for (const frame of unsent ?? []) socket.send(frame);
      unsent = undefined;
    });
    socket.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) =>
      receive(decode(typeof data === 'string' ? data : new Uint8Array(data)) as ToPage),
    );
    socket.addEventListener('close', () => {
      const wasOpen = !unsent;
      if (wasOpen) lostAt = performance.now();
      if (wasOpen || performance.now() - lostAt > PATIENCE_MS) giveUp();
      setTimeout(connect, RETRY_AFTER_MS);
    });
  };
  connect();

  return {
    call: (channel, payload) =>
      new Promise((resolve, reject) => {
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
