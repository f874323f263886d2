/*
 * Runs the page's side of the connection against real WebSocket servers on this computer. The test
 * host records the channel of each message and answers with that name, except for "never", which
 * leaves a call under way. Ending the host and starting another on the same port shows what is
 * lost and what waits.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { connectToHost } from './transport';

/**
 * Port 0 lets the system pick a free one. The second host must get the first one's port, because
 * the page keeps its address.
 */
const startHost = async (port = 0) => {
  const server = new WebSocketServer({ port, host: '127.0.0.1' });
  await once(server, 'listening');
  const heard: string[] = [];
  server.on('connection', (socket) =>
    socket.on('message', (data) => {
      const { id, channel } = JSON.parse(String(data));
      heard.push(channel);
      if (channel !== 'never') socket.send(JSON.stringify({ kind: 'answer', id, value: channel }));
    }),
  );
  const end = async () => {
    for (const socket of server.clients) socket.terminate();
    await new Promise((closed) => server.close(closed));
  };
  return { port: (server.address() as AddressInfo).port, heard, end };
};

test('a page reconnects to its host: calls under way fail, and later ones wait in order', async () => {
  vi.stubGlobal('WebSocket', WebSocket);
  const first = await startHost();
  const { call, send } = connectToHost(`ws://127.0.0.1:${first.port}`);
  expect(await call('early')).toBe('early');
  // Files are sent beside the socket, which this test host does not serve.
  await expect(call('file', new Blob(['a']))).rejects.toThrow('The connection to Studio was lost.');
  // The expectation is attached before the host ends, so the rejection is already handled when it
  // comes.
  const lost = expect(call('never')).rejects.toThrow('The connection to Studio was lost.');
  await vi.waitFor(() => expect(first.heard).toEqual(['early', 'never']));
  await first.end();
  await lost;

  // Once `lost` has settled, the page is collecting messages again, so both wait for the next
  // host.
  send('one');
  const late = call('two');
  const second = await startHost(first.port);
  expect(await late).toBe('two');
  expect(second.heard).toEqual(['one', 'two']);
  // It would keep looking for its host as long as the test process runs.
  vi.stubGlobal('WebSocket', EventTarget);
  await second.end();
});
