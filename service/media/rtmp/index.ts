/*
 * Listens for encoders over TCP and hands each connection to `serveEncoder`, while a shared set of
 * open sockets lets `close` cut them off.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { serveEncoder } from './encoder';
import type { Entrance } from './entrance';

export { createEntrance, type Entrance } from './entrance';

type Given = { host: string; port: number; findEntrance: (streamKey: string) => Entrance | undefined };

/** Accepts encoders that send a valid stream key. */
export const startRtmpServer = async ({ host, port, findEntrance }: Given) => {
  const sockets = new Set<Socket>();
  const server = createServer((socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    serveEncoder(socket, findEntrance);
  });
  server.listen(port, host);
  await once(server, 'listening');
  return {
    port: (server.address() as AddressInfo).port,
    close: async () => {
      const closed = once(server, 'close');
      server.close();
      // `server.close` stops new connections, but its event waits for the open ones, so a
      // connected encoder would otherwise hold up `close`.
      for (const socket of sockets) socket.destroy();
      await closed;
    },
  };
};
