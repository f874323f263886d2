import { setTimeout as sleep } from 'node:timers/promises';
import type { WebSocket } from 'ws';
import { createSignal } from '../signal';
import { decode, encode } from './codec';
import type { FromPage, ToPage } from './messages';
import type { PageServer } from './pageServer';

/** After the browser's network process has ended, a page reconnects within a second. */
const CUT_OFF_AFTER_MS = 3000;
const CATCHES_UP_WITHIN_MS = 500;

type Called = Extract<FromPage, { kind: 'call' }>;
type Given = {
  server: PageServer;
  onConnected: () => void;
  call: (message: Called) => unknown;
  receive: (message: Exclude<FromPage, Called | { kind: 'caught-up' }>) => void;
};

/** The host's end of the connection to a page's bridge. Messages sent while a page is reconnecting arrive later. */
export const createPageSocket = ({ server, onConnected, call, receive }: Given) => {
  const caughtUp = createSignal();
  let socket: WebSocket | undefined;
  let lostSocketAt: number | undefined;
  const unheard: ToPage[] = [];
  let unansweredPings = 0;

  const isCutOff = () => lostSocketAt !== undefined && performance.now() - lostSocketAt > CUT_OFF_AFTER_MS;
  const post = (message: ToPage) => {
    if (socket?.readyState === 1) socket.send(encode(message));
    else if (lostSocketAt !== undefined && !isCutOff()) unheard.push(message);
  };
  const hearAgain = () => {
    lostSocketAt = undefined;
    for (const message of unheard.splice(0)) post(message);
  };

  const answer = async (message: Called, from: WebSocket) => {
    const { id } = message;
    const said = await Promise.resolve()
      .then(() => call(message))
      .then(
        (value): ToPage => ({ kind: 'answer', id, value }),
        (error): ToPage => ({ kind: 'refusal', id, message: error instanceof Error ? error.message : String(error) }),
      );
    // The document that asked may have been replaced. The new one must not get its answers.
    if (from === socket) post(said);
  };
  const hear = (message: FromPage, from: WebSocket) => {
    unansweredPings = 0;
    if (message.kind === 'caught-up') caughtUp.emit();
    else if (message.kind === 'call') answer(message, from);
    else receive(message);
  };

  const connect = (connected: WebSocket) => {
    socket?.terminate();
    socket = connected;
    connected.on('message', (data: Buffer, isBinary) => {
      let message: FromPage;
      try {
        message = decode(isBinary ? data : data.toString()) as FromPage;
      } catch {
        connected.terminate();
        return;
      }
      hear(message, connected);
    });
    connected.on('close', () => {
      if (socket !== connected) return;
      socket = undefined;
      lostSocketAt = performance.now();
    });
    hearAgain();
    onConnected();
  };
  const socketPath = server.openSocketPath({
    connected: connect,
    received: (message) => {
      // The answer could not be returned. The page sees the failed request and rejects the call.
      if (!socket) throw new Error('The page has lost its connection.');
      hear(decode(message) as FromPage, socket);
    },
  });

  return {
    path: socketPath.path,
    post,
    isCutOff,
    isConnected: () => socket !== undefined,
    ping: () => {
      if (!socket) return 0;
      unansweredPings += 1;
      post({ kind: 'catch-up' });
      return unansweredPings;
    },
    catchUp: async () => {
      if (!socket) return;
      const heard = new Promise<void>(caughtUp.once);
      post({ kind: 'catch-up' });
      await Promise.race([heard, sleep(CATCHES_UP_WITHIN_MS, undefined, { ref: false })]);
    },
    /** The document is gone, so nobody waits for it to reconnect. */
    drop: () => {
      socket?.terminate();
      socket = undefined;
    },
    close: () => {
      socketPath.close();
      socket?.terminate();
    },
  };
};
