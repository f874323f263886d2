import { once } from 'node:events';
import { type Browser, type ConnectOverCDPTransport, chromium } from 'playwright-core';
import { WebSocket } from 'ws';

type Target = { sessionId: string; targetInfo: { type: string } };
type Message = { id?: number; sessionId?: string; method?: string; params?: unknown };

/**
 * Connects the test's driver to a browser. The driver asks for the network traffic of every worker, and would get each
 * picture of a shared window. It never gets that traffic here, so that it can press a button in time.
 */
export const connectDriver = async (address: string): Promise<Browser> => {
  const socket = new WebSocket(address, {
    perMessageDeflate: false,
    maxPayload: 256 * 1024 * 1024,
    // The driver expects to finish with one message before it gets the next one.
    allowSynchronousEvents: false,
  });
  await once(socket, 'open');
  const workers = new Set<unknown>();
  const transport: ConnectOverCDPTransport = {
    send: (message: Message) => {
      const { id, sessionId, method } = message;
      if (method === 'Network.enable' && workers.has(sessionId))
        setImmediate(() => transport.onmessage?.({ id, sessionId, result: {} }));
      else socket.send(JSON.stringify(message));
    },
    close: () => socket.close(),
  };
  socket.on('message', (data) => {
    const message = JSON.parse(String(data)) as Message;
    if (message.method === 'Target.attachedToTarget') {
      const { sessionId, targetInfo } = message.params as Target;
      if (targetInfo.type === 'worker') workers.add(sessionId);
    }
    transport.onmessage?.(message);
  });
  socket.on('close', () => transport.onclose?.());
  return chromium.connectOverCDP(transport);
};
