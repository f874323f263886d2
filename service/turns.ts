import { connect, createServer, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

/** The system frees this name when its process ends, however it ends. */
const nameOf = (port: number) => `\0varnelo-service-${port}`;

export type Successors = { count: () => number; whenAllHaveGone: (listener: () => void) => void };

/** Other starts of the service, which wait for this one to end. They stay connected while they need a service. */
export const receiveSuccessors = (port: number): Successors => {
  const waiting = new Set<Socket>();
  let hearThatAllHaveGone = () => {};
  const server = createServer((socket) => {
    waiting.add(socket);
    socket.on('error', () => {});
    socket.on('close', () => {
      waiting.delete(socket);
      if (waiting.size === 0) hearThatAllHaveGone();
    });
    socket.resume();
  });
  server.on('error', ({ message }) => console.error(`Other starts cannot wait for this service: ${message}`));
  server.listen(nameOf(port));
  server.unref();
  return {
    count: () => waiting.size,
    whenAllHaveGone: (listener) => {
      hearThatAllHaveGone = listener;
    },
  };
};

/** Waits until the service at this port has ended. */
export const waitForTurn = async (port: number): Promise<void> => {
  await new Promise((resolve) => {
    const socket = connect(nameOf(port));
    socket.on('error', () => {});
    socket.on('close', resolve);
    socket.resume();
  });
  // The service frees its ports a moment after its name.
  await sleep(200);
};
